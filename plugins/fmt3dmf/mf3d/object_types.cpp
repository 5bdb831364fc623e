#include "plugins/fmt3dmf/mf3d/object_types.h"

#include <algorithm>
#include <charconv>

#include "plugins/fmt3dmf/mf3d/attribute_objects.h"
#include "plugins/fmt3dmf/mf3d/geometry_objects.h"

namespace {

template <const auto& keywords>
using Choice = MF3DSingle<MF3DEnum<keywords>>;
template <const auto& keywords>
using Flags = MF3DSingle<MF3DFlags<keywords>>;
using Boolean = MF3DEnum<kBooleanWords>;

// Kinds that are only read and written again.
using CameraPlacement = MF3DPoints<3>;                             // location, point of interest, up
using CameraRange = MF3DPlain<float, float>;                       // hither, yon
using CameraViewPort = MF3DPlain<MF3DUV, float, float>;            // origin, width, height
using OrthographicCamera = MF3DPlain<float, float, float, float>;  // left, top, right, bottom
using ViewAngleCamera = MF3DPlain<float, float>;                   // field of view, aspect ratio
using ViewPlaneCamera = MF3DPlain<float, float, float, MF3DUV>;    // plane, half width and height, centre
using LightData = MF3DPlain<Boolean, float, Vector3>;              // on, brightness, colour
using DirectionalLight = MF3DPlain<Vector3, Boolean>;              // direction, shadows
using PointLight = MF3DPlain<Vector3, Vector3, Boolean>;           // location, attenuation, shadows
using ImageDimensions = MF3DPlain<uint32_t, uint32_t>;             // width, height
using SurfaceTangent = MF3DPlain<Vector3, Vector3>;                // along u and v
using ShaderData = MF3DPlain<MF3DEnum<kBoundaryWords>, MF3DEnum<kBoundaryWords>>;
// Location, direction, shadows, attenuation, hot angle, outer angle
using SpotLight = MF3DPlain<Vector3, Vector3, Boolean, Vector3, float, float, MF3DEnum<kFallOffWords>>;

template <typename Record>
constexpr MF3DTypeEntry Row(MF3DType code, std::string_view name) {
    return {code, name, []() -> MF3DObject* { return MF3DNew<Record>(); },
            [](MF3DObject& object, MF3DFormatOps& io) { static_cast<Record&>(object).Fields(io); },
            [](MF3DObject* object) { MF3DDelete()(static_cast<Record*>(object)); }};
}

constexpr MF3DTypeEntry kUnknownRow = Row<MF3DUnknownObject>(kMF3DObjUnknown, "");

constexpr MF3DTypeEntry MF3DTypeTable[] = {
    Row<MF3DMetafile>(kMF3DObjMetafile, "3DMetafile"),
    Row<MF3DObject>(kMF3DObjContainer, "Container"),
    Row<MF3DObject>(kMF3DObjEndContainer, ""),
    Row<MF3DBeginGroup>(kMF3DObjBeginGroup, "BeginGroup"),
    Row<MF3DObject>(kMF3DObjEndGroup, "EndGroup"),
    Row<MF3DReference>(kMF3DObjReference, "Reference"),
    Row<MF3DTableOfContents>(kMF3DObjTableOfContents, "TableOfContents"),
    Row<MF3DTypeDecl>(kMF3DObjType, "Type"),
    Row<MF3DAttributeSetList>(kMF3DObjFaceAttributeSetList, "FaceAttributeSetList"),
    Row<MF3DAttributeSetList>(kMF3DObjGeometryAttributeSetList, "GeometryAttributeSetList"),
    Row<MF3DAttributeSetList>(kMF3DObjVertexAttributeSetList, "VertexAttributeSetList"),
    Row<CameraPlacement>(kMF3DObjCameraPlacement, "CameraPlacement"),
    Row<CameraRange>(kMF3DObjCameraRange, "CameraRange"),
    Row<CameraViewPort>(kMF3DObjCameraViewPort, "CameraViewPort"),
    Row<MF3DObject>(kMF3DObjBottomCapAttributeSet, "BottomCapAttributeSet"),
    Row<Flags<kCapWords>>(kMF3DObjCaps, "Caps"),
    Row<MF3DObject>(kMF3DObjFaceCapAttributeSet, "FaceCapAttributeSet"),
    Row<MF3DObject>(kMF3DObjTopCapAttributeSet, "TopCapAttributeSet"),
    Row<Flags<kGroupStateWords>>(kMF3DObjDisplayGroupState, "DisplayGroupState"),
    Row<LightData>(kMF3DObjLightData, "LightData"),
    Row<MF3DMeshCorners>(kMF3DObjMeshCorners, "MeshCorners"),
    Row<MF3DMeshEdges>(kMF3DObjMeshEdges, "MeshEdges"),
    Row<MF3DNurbCurve<2>>(kMF3DObjNURBCurve2D, "NURBCurve2D"),
    Row<ShaderData>(kMF3DObjShaderData, "ShaderData"),
    Row<MF3DMatrix<4>>(kMF3DObjShaderTransform, "ShaderTransform"),
    Row<MF3DMatrix<3>>(kMF3DObjShaderUVTransform, "ShaderUVTransform"),
    Row<MF3DObject>(kMF3DObjTrimCurves, "TrimCurves"),
    Row<MF3DClearColor>(kMF3DObjImageClearColor, "ImageClearColor"),
    Row<ImageDimensions>(kMF3DObjImageDimensions, "ImageDimensions"),
    Row<MF3DImageMask>(kMF3DObjImageMask, "ImageMask"),
    Row<MF3DSingle<float>>(kMF3DObjAmbientCoefficient, "AmbientCoefficient"),
    Row<MF3DVectorObject>(kMF3DObjDiffuseColor, "DiffuseColor"),
    Row<Choice<kBooleanWords>>(kMF3DObjHighlightState, "HighlightState"),
    Row<MF3DVectorObject>(kMF3DObjNormal, "Normal"),
    Row<MF3DUVObject>(kMF3DObjShadingUV, "ShadingUV"),
    Row<MF3DVectorObject>(kMF3DObjSpecularColor, "SpecularColor"),
    Row<MF3DSingle<float>>(kMF3DObjSpecularControl, "SpecularControl"),
    Row<SurfaceTangent>(kMF3DObjSurfaceTangent, "SurfaceTangent"),
    Row<MF3DUVObject>(kMF3DObjSurfaceUV, "SurfaceUV"),
    Row<MF3DVectorObject>(kMF3DObjTransparencyColor, "TransparencyColor"),
    Row<MF3DObject>(kMF3DObjRendererInteractive, "InteractiveRenderer"),
    Row<MF3DObject>(kMF3DObjRendererGeneric, "GenericRenderer"),
    Row<MF3DObject>(kMF3DObjRendererWireFrame, "WireFrame"),
    Row<MF3DObject>(kMF3DObjRendererZBuffer, "ZBuffer"),
    Row<MF3DObject>(kMF3DObjAttributeSet, "AttributeSet"),
    Row<OrthographicCamera>(kMF3DObjOrthographicCamera, "OrthographicCamera"),
    Row<ViewAngleCamera>(kMF3DObjViewAngleAspectCamera, "ViewAngleAspectCamera"),
    Row<ViewPlaneCamera>(kMF3DObjViewPlaneCamera, "ViewPlaneCamera"),
    Row<MF3DPrimitive<4>>(kMF3DObjBox, "Box"),
    Row<MF3DPrimitive<4>>(kMF3DObjCone, "Cone"),
    Row<MF3DPrimitive<4>>(kMF3DObjCylinder, "Cylinder"),
    Row<MF3DPrimitive<3>>(kMF3DObjDisk, "Disk"),
    Row<MF3DPrimitive<3>>(kMF3DObjEllipse, "Ellipse"),
    Row<MF3DPrimitive<4>>(kMF3DObjEllipsoid, "Ellipsoid"),
    Row<MF3DGeneralPolygon>(kMF3DObjGeneralPolygon, "GeneralPolygon"),
    Row<MF3DPoints<2>>(kMF3DObjLine, "Line"),
    Row<MF3DMarker>(kMF3DObjMarker, "Marker"),
    Row<MF3DMesh>(kMF3DObjMesh, "Mesh"),
    Row<MF3DNurbCurve<3>>(kMF3DObjNURBCurve, "NURBCurve"),
    Row<MF3DNurbPatch>(kMF3DObjNURBPatch, "NURBPatch"),
    Row<MF3DVectorObject>(kMF3DObjPoint, "Point"),
    Row<MF3DVertexList<3>>(kMF3DObjPolygon, "Polygon"),
    Row<MF3DVertexList<2>>(kMF3DObjPolyLine, "PolyLine"),
    Row<MF3DPrimitive<4, true>>(kMF3DObjTorus, "Torus"),
    Row<MF3DTriangle>(kMF3DObjTriangle, "Triangle"),
    Row<MF3DTriGrid>(kMF3DObjTriGrid, "TriGrid"),
    Row<MF3DObject>(kMF3DObjGroup, "Group"),
    Row<MF3DObject>(kMF3DObjDisplayGroup, "DisplayGroup"),
    Row<MF3DObject>(kMF3DObjIOProxyDisplayGroup, "IOProxyDisplayGroup"),
    Row<MF3DObject>(kMF3DObjOrderedDisplayGroup, "OrderedDisplayGroup"),
    Row<MF3DObject>(kMF3DObjInfoGroup, "InfoGroup"),
    Row<MF3DObject>(kMF3DObjLightGroup, "LightGroup"),
    Row<MF3DObject>(kMF3DObjAmbientLight, "AmbientLight"),
    Row<DirectionalLight>(kMF3DObjDirectionalLight, "DirectionalLight"),
    Row<PointLight>(kMF3DObjPointLight, "PointLight"),
    Row<SpotLight>(kMF3DObjSpotLight, "SpotLight"),
    Row<MF3DObject>(kMF3DObjLambertIllumination, "LambertIllumination"),
    Row<MF3DObject>(kMF3DObjPhongIllumination, "PhongIllumination"),
    Row<MF3DObject>(kMF3DObjTextureShader, "TextureShader"),
    Row<Choice<kBackfacingWords>>(kMF3DObjBackfacingStyle, "BackfacingStyle"),
    Row<Choice<kFillWords>>(kMF3DObjFillStyle, "FillStyle"),
    Row<MF3DObject>(kMF3DObjHighlightStyle, "HighlightStyle"),
    Row<Choice<kInterpolationWords>>(kMF3DObjInterpolationStyle, "InterpolationStyle"),
    Row<Choice<kOrientationWords>>(kMF3DObjOrientationStyle, "OrientationStyle"),
    Row<MF3DSingle<uint32_t>>(kMF3DObjPickIDStyle, "PickIDStyle"),
    Row<Flags<kPickPartWords>>(kMF3DObjPickPartsStyle, "PickPartsStyle"),
    Row<Choice<kBooleanWords>>(kMF3DObjReceiveShadowsStyle, "ReceiveShadowsStyle"),
    Row<MF3DSubdivisionStyle>(kMF3DObjSubdivisionStyle, "SubdivisionStyle"),
    Row<MF3DMatrix<4>>(kMF3DObjMatrixTransform, "Matrix"),
    Row<MF3DQuaternion>(kMF3DObjQuaternionTransform, "Quaternion"),
    Row<MF3DRotate>(kMF3DObjRotateTransform, "Rotate"),
    Row<MF3DRotateAboutAxis>(kMF3DObjRotateAboutAxisTransform, "RotateAboutAxis"),
    Row<MF3DRotateAboutPoint>(kMF3DObjRotateAboutPointTransform, "RotateAboutPoint"),
    Row<MF3DVectorObject>(kMF3DObjScaleTransform, "Scale"),
    Row<MF3DVectorObject>(kMF3DObjTranslateTransform, "Translate"),
    Row<MF3DStringObject>(kMF3DObjMacintoshPath, "MacintoshPath"),
    Row<MF3DStringObject>(kMF3DObjUnixPath, "UnixPath"),
    Row<MF3DStringObject>(kMF3DObjCString, "CString"),
    Row<MF3DUnicode>(kMF3DObjUnicode, "Unicode"),
    Row<MF3DPixmapTexture>(kMF3DObjPixmapTexture, "PixmapTexture"),
    Row<MF3DObject>(kMF3DObjViewHints, "ViewHints"),
    Row<MF3DUnknownBinary>(kMF3DObjUnknownBinary, "UnknownBinary"),
    Row<MF3DMetafile>(kMF3DObjMetafileSwapped, "3DMetafile"),
};

}  // namespace

const MF3DTypeEntry& MF3DFindTypeByCode(MF3DType code) {
    const auto found = std::ranges::find(MF3DTypeTable, code, &MF3DTypeEntry::code);
    return found == std::end(MF3DTypeTable) ? kUnknownRow : *found;
}

MF3DType MF3DFindTypeByName(std::string_view name) {
    if (int32_t code = 0; std::from_chars(name.begin(), name.end(), code).ec == std::errc() && code < 0)
        return MF3DType(code);
    for (const MF3DTypeEntry& row : MF3DTypeTable)
        if (row.name.size() == name.size() && !MF3DNamesDiffer(row.name, name)) return row.code;
    return kMF3DObjUnknown;
}

MF3DObjectPtr MF3DNewObject(MF3DType code) {
    const MF3DTypeEntry& row = MF3DFindTypeByCode(code);
    MF3DObjectPtr object(row.make());
    object->type = row.code;
    return object;
}
