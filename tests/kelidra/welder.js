// Plays the browser for the text `vrml`: runs its script "Welder", feeds it the keys of every gesture along the file's
// routes, and looks at the points that come out.

function between(from, to, text) {
    text = text || vrml;
    var start = text.indexOf(from);
    expect(start >= 0, "there is no " + from);
    return text.slice(start + from.length, text.indexOf(to, start + from.length));
}

function tuples(text, size) {
    var numbers = text.match(/-?[\d.]+/g).map(Number), result = [];
    while (numbers.length) result.push(numbers.splice(0, size));
    return result;
}

function expect(condition, complaint) {
    if (!condition) throw new Error(complaint);
}

function plus(a, b) { return [a[0] + b[0], a[1] + b[1], a[2] + b[2]]; }
function times(a, s) { return [a[0] * s, a[1] * s, a[2] * s]; }
function dot(a, b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
function cross(a, b) { return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]; }
function distance(a, b) { return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]); }
function largest(values) { return values.reduce(function(a, b) { return Math.max(a, b); }); }

function VrmlMatrix(transform) { this.multVecMatrix = transform; }
VrmlMatrix.prototype.setTransform = function(translation, axis) {
    var cos = Math.cos(axis[3]), sin = Math.sin(axis[3]);
    this.multVecMatrix = function(v) {
        return plus(plus(times(v, cos), times(cross(axis, v), sin)), plus(times(axis, dot(axis, v) * (1 - cos)), translation));
    };
};
VrmlMatrix.prototype.multRight = function(other) {
    var first = this.multVecMatrix, second = other.multVecMatrix;
    return new VrmlMatrix(function(v) { return second(first(v)); });
};

var global = this;
var Browser = {getName: function() { return "Test"; }};
var Vtx = {point: tuples(between("point[", "]"), 3)}, V = [], W = [], mode = 0;
var P = tuples(between("MFVec3f P [", "]"), 3), R0 = tuples(between("MFRotation R0 [", "]"), 4);
var faces = tuples(between("coordIndex[", "]"), 4);
eval(between('url "javascript:', '" #url'));

function reach(axis, sign) { return sign * largest(Vtx.point.map(function(p) { return sign * p[axis]; })); }
function corners(face) { return face.slice(0, 3).map(function(index) { return Vtx.point[index]; }); }
function longestEdge() {
    return largest(faces.map(corners).map(function(c) { return Math.max(distance(c[0], c[1]), distance(c[1], c[2]), distance(c[2], c[0])); }));
}

initialize();
var standing = Vtx.point.slice(), standingEdge = longestEdge();
var height = reach(1, 1) - reach(1, -1);
var volume = faces.map(corners).reduce(function(sum, c) { return sum + dot(c[0], cross(c[1], c[2])) / 6; }, 0);
expect(Math.abs(reach(1, -1) + 1.74) < 0.005, "the soles are at " + reach(1, -1));
expect(Math.abs(height - 1.75) < 0.12, "the height is " + height);
expect(reach(0, 1) - reach(0, -1) < 0.9, "the arms are not down");
expect(volume > 0, "the faces look inwards");
expect(standingEdge < 0.4, "the skin is torn");

function quaternion(turn) { return times(turn, Math.sin(turn[3] / 2)).concat(Math.cos(turn[3] / 2)); }
function rotation(q) {
    var sine = Math.hypot(q[0], q[1], q[2]);
    return sine < 1e-9 ? [0, 1, 0, 0] : times(q, 1 / sine).concat(2 * Math.atan2(sine, q[3]));
}
function mixed(a, b, share) { return a.map(function(each, i) { return each + share * (b[i] - each); }); }
function turnBetween(a, b, share) {
    a = quaternion(a), b = quaternion(b);
    if (dot(a, b) + a[3] * b[3] < 0) b = b.map(function(each) { return -each; });
    return rotation(mixed(a, b, share));
}

// Gives every member what its keys say for this fraction; returns how far the furthest point has moved.
function pose(gesture, fraction) {
    vrml.replace(new RegExp("ROUTE (([PO])I" + gesture + "_\\d+)\\.value_changed TO Welder\\.(\\w+)", "g"), function(_, name, kind, event) {
        var node = between("DEF " + name + " ", "}"), keys = tuples(between("key[", "]", node), 1);
        var values = tuples(between("keyValue[", "]", node), kind == "P" ? 3 : 4);
        var after = Math.max(keys.filter(function(key) { return key[0] < fraction; }).length, 1);
        if (after == keys.length) return global[event](values[after - 1]);
        var share = (fraction - keys[after - 1][0]) / (keys[after][0] - keys[after - 1][0]);
        global[event]((kind == "P" ? mixed : turnBetween)(values[after - 1], values[after], share));
    });
    fooEvents(fraction);
    expect(longestEdge() < standingEdge + 0.1, "gesture " + gesture + " tears the skin");
    return largest(Vtx.point.map(function(p, i) { return distance(p, standing[i]); }));
}

vrml.match(/DEF TS\d+/g).forEach(function(sensor) {
    var gesture = sensor.slice("DEF TS".length);
    expect(pose(gesture, 0.3) > 0.03, "gesture " + gesture + " moves nothing");
    for (var step = 1; step < 16; ++step) {
        pose(gesture, step / 16);
        expect(reach(1, -1) > -1.74 - 0.02, "gesture " + gesture + " sinks into the ground");
    }
    expect(pose(gesture, 1) < 0.02, "gesture " + gesture + " does not end standing");
});
