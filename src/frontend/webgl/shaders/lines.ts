/*
 * Draws edges of meshes, polylines and dots. The functions at the top settle width and pattern for
 * a whole draw, asking the view's edge style first, then the mesh, then the primitive; in the
 * vertex shader, overrides of instances and features replace these. `lineSymbology` holds the
 * shader code that `edge`, `polyline` and `pointString` call, so it has to come before them.
 * `edge` and `polyline` spread each segment into a strip in window space and share one fragment
 * `main`. Where HELD is set, the fragment shaders compare lines with the depths of the scene's
 * surfaces themselves.
 */
import { type EdgeParams, indexBitsBesideBreadth } from "#common/render/table/EdgeParams.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { PixelGeometryType } from "#frontend/render/Pixel.ts";
import { type DrawParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { EdgeGeometry } from "#frontend/webgl/graphics/EdgeGeometry.ts";
import { PointStringGeometry, PolylineGeometry } from "#frontend/webgl/graphics/LinearGeometry.ts";
import { WiremeshGeometry } from "#frontend/webgl/graphics/WiremeshGeometry.ts";
import { setColor } from "./setColor.ts";
import type { DrawSnippet } from "./vertices.ts";

/**
 * `frame` brings the view's plan and whether hidden edges are being drawn; `command` brings the
 * primitive and its branch. Asking for no more lets `getWeight` be called without complete draw
 * parameters.
 */
type LineDraw = Pick<DrawParams, "frame" | "command">;

/** The style that the view gives edges; `undefined` for lines that are no edges, and in wireframe views. */
function getEdgeStyle({ frame, command }: LineDraw) {
  const { geometry } = command.primitive;
  const isWireframe = command.branch.viewFlags.renderMode === RenderMode.Wireframe;
  // An `undefined` result sends the callers on to the settings of the mesh or the primitive. Wire
  // meshes take that way even when they are marked as edges.
  if (!geometry.isEdge || isWireframe || geometry instanceof WiremeshGeometry) return undefined;
  // The settings of a branch replace those of the view as a whole. If a branch has settings but no
  // `hidden` style, hidden edges get no style, rather than the one of the view.
  const display = command.branch.edges ?? frame.plan.hline;
  return frame.isHiddenEdges ? display?.hidden : display?.visible;
}

/** How a mesh has its edges drawn; `undefined` for lines that aren't those of a mesh. */
function getMeshEdges({ command }: LineDraw): EdgeParams | undefined {
  const { geometry } = command.primitive;
  // Edges of a mesh come either as a table or as polylines, and free lines are polylines too. So
  // the class alone doesn't tell them apart: callers have to test whether this result is
  // `undefined`.
  return geometry instanceof EdgeGeometry || geometry instanceof PolylineGeometry ? geometry.edges : undefined;
}

/** The width of a line in CSS pixels. */
export function getWeight(draw: LineDraw): number {
  const { geometry } = draw.command.primitive;
  // Comes before all else, so a view without weights also ignores the widths of edge styles and
  // meshes. Overrides of features and instances are applied later, in `getLineWidth`, and still
  // count.
  if (!draw.command.branch.viewFlags.weights) return 1;
  // A style without a width falls through to the mesh: no width in the style and a mesh weight of
  // 3 give 3. A width of 0 isn't skipped, as `??` passes over just null and undefined;
  // `u_lineWeight` then raises it to 1.
  const weight = getEdgeStyle(draw)?.width ?? getMeshEdges(draw)?.weight;
  if (weight !== undefined) return weight;
  // Reached by free lines and dots, which have weights of their own, and by geometry that has
  // none, which gets 1.
  return geometry instanceof PolylineGeometry || geometry instanceof PointStringGeometry ? geometry.weight : 1;
}

/**
 * Returns the 32 pixels of the pattern as the bits of a number, for a whole draw. The order of the
 * tests decides who wins: the view's edge style, the fixed pattern of hidden edges, the mesh, and
 * last the primitive. The number may be signed, so the setter of `u_linePattern` applies `>>> 0`:
 * -1 becomes 0xffffffff, for which the fragment shader skips the pattern test.
 */
function getPattern(draw: DrawParams): number {
  const { geometry } = draw.command.primitive;
  const pattern = getEdgeStyle(draw)?.pattern;
  if (pattern !== undefined) return pattern;
  // Hidden edges for which the view names no pattern get this one, even if their mesh has a
  // pattern of its own.
  if (draw.frame.isHiddenEdges) return LinePixels.HiddenLine;
  const edges = getMeshEdges(draw);
  // Stands before the test of `styles`, so edges of meshes keep their pattern in views that show
  // free lines as solid.
  if (edges) return edges.linePixels;
  if (!draw.command.branch.viewFlags.styles) return LinePixels.Solid;
  return geometry instanceof PolylineGeometry ? geometry.linePixels : LinePixels.Solid;
}

/**
 * Returns whether lines can be drawn as the graphics card's own, which are one pixel wide and solid. That takes a third of
 * the vertices.
 */
export function areLinesThin(draw: DrawParams): boolean {
  const { geometry, instances } = draw.command.primitive;
  // Dots must fail here: `pointString` writes `v_pattern`, which the shaders don't declare when
  // THIN is set.
  const isPossible = geometry instanceof EdgeGeometry || (geometry instanceof PolylineGeometry && geometry.mayBeThin);
  // Instances can override width and pattern one by one, while this choice is made once for the
  // whole draw. Thin lines could show neither.
  if (!isPossible || instances?.hasOverrides) return false;
  const { output, pixelRatio } = draw.frame;
  // The comparison relies on the order of the numbers in `ProgramOutput`. Features with line
  // overrides rule thin lines out for the same reason as instances do.
  if (output > ProgramOutput.Pick || draw.lookup?.anyLineOverridden) return false;
  // The limit is in device pixels. Weight 1 is thin at a pixel ratio of 1 or 1.25, but at 2 it
  // needs 2 pixels and so a strip. The pattern has to be solid because the thin shaders carry no
  // distance along the line.
  return getWeight(draw) * pixelRatio < 1.5 && getPattern(draw) === LinePixels.Solid;
}

/**
 * Returns how far below a surface lines may lie to be seen, in parts of what its depth changes from one pixel to the next.
 * Surfaces that are simplified may be a little too high for free lines. Reinforcement lies closely below a surface.
 */
function getSlack({ command }: DrawParams): number {
  const { geometry } = command.primitive;
  // The shaders multiply this by the change in depth per pixel, plus a small term for the
  // distance, and add it to the line's depth before comparing; greater depths are nearer. Where a
  // surface changes by 0.001 per pixel, a free line may thus lie about 0.00015 below it and still
  // be seen. Larger values let lines shine through surfaces, smaller ones break up lines that lie
  // on slanted surfaces.
  if (!(geometry instanceof EdgeGeometry)) return 0.15;
  // With the larger slack, edges of thin bodies would show through the surface that they lie
  // closely below.
  return geometry.edges.bodies === "thin" ? 0.03 : 0.13;
}

/** What lines, edges and points have in common: colour, width and pattern. */
export const lineSymbology: DrawSnippet = {
  name: "lineSymbology",
  frameUniforms: {
    /** The 32 pixels of each line code, see `LineCodes`. */
    u_lineCodes: ["highp usampler2D", (uniform, frame) => uniform.setTexture(frame.lineCodes)],
    /** From the middle of each pixel to where `u_sceneDepth` has its depth. */
    u_depthPlace: ["vec2", (uniform, { depthPlace = [0, 0] }) => uniform.set2(...depthPlace)],
    /** Whether pixels have several samples, each with a depth that lines are compared with too. */
    u_hasSamples: ["bool", (uniform, { depthPlace }) => uniform.setInt(depthPlace ? 1 : 0)],
    /** How far behind their place surfaces are there, see `LinesOfScene`. */
    u_surfaceOffset: ["vec2", (uniform, { surfaceOffset = [0, 0] }) => uniform.set2(...surfaceOffset)],
    u_isHiddenEdge: ["bool", (uniform, { isHiddenEdges }) => uniform.setInt(isHiddenEdges ? 1 : 0)],
  },
  drawUniforms: {
    u_lineWeight: ["float", (uniform, draw) => uniform.setFloat(Math.max(1, getWeight(draw)))],
    u_linePattern: ["uint", (uniform, draw) => uniform.setUint(getPattern(draw) >>> 0)],
    /** The colour that the view or the mesh gives edges; alpha is -1 for none, and -2 for lines that are no edges. */
    u_edgeColor: [
      "vec4",
      (uniform, draw) => {
        // Needed beyond the colour, as it tells the two cases without one apart. At -1
        // `getLineColor` shades the colour of the surface, so that the edge stands out from it; at
        // -2 it keeps the line's colour as it is. An alpha of 0 or more replaces the colour.
        // Overrides of the feature are applied after that and win over all three.
        const edges = getMeshEdges(draw);
        // The colour of the view's style wins over that of the mesh. In wireframe views there is
        // no style, so the mesh's colour counts there.
        const color = getEdgeStyle(draw)?.color ?? edges?.color;
        if (color) setColor(uniform, color);
        else uniform.set4(0, 0, 0, edges ? -1 : -2);
      },
    ],
    /** How much darker edges are than their surface. Less than 0: how much lighter, where they lie on a dark background. */
    u_edgeShade: [
      "float",
      (uniform, { frame, command }) => {
        const { renderMode } = command.branch.viewFlags;
        const { r, g, b } = frame.plan.bgColor.colors;
        // The weights add up to 1, so the brightness runs from 0 to 255 and 128 is about its
        // middle. White gives 255 and is bright; pure red gives 76.5 and is dark. In `shadeEdge` a
        // positive shade multiplies and a negative one mixes with white: a channel of 0.5 becomes
        // 0.3 at 0.6, and 0.7 at -0.4.
        const isBright = 0.3 * r + 0.59 * g + 0.11 * b > 128;
        // Without surfaces, edges are all that is seen of their colours.
        if (renderMode === RenderMode.Wireframe) uniform.setFloat(isBright ? 0.6 : -0.4);
        else if (renderMode === RenderMode.HiddenLine) uniform.setFloat(isBright ? 0.3 : -0.7);
        else uniform.setFloat(0.6);
      },
    ],
    /** See `getSlack`. */
    u_slack: ["float", (uniform, draw) => uniform.setFloat(getSlack(draw))],
    /** `PixelGeometryType` */
    u_lineKind: [
      "uint",
      (uniform, { command }) =>
        uniform.setUint(command.primitive.geometry.isEdge ? PixelGeometryType.Edge : PixelGeometryType.Linear),
    ],
    /** How many pixels a unit of the world has, at distance 1 in perspective views: for patterns that go on along a line. */
    u_pixelsPerUnit: ["float", (uniform, { frame }) => uniform.setFloat(1 / (frame.camera.pixelSize || 1))],
  },
  vertex: /* glsl */ `
    out vec4 v_color;
    #if !THIN
      flat out uint v_pattern;
    #endif

    vec3 shadeEdge(vec3 rgb) { return u_edgeShade < 0.0 ? mix(rgb, vec3(1.0), -u_edgeShade) : rgb * u_edgeShade; }

    vec4 getLineColor(ivec2 at, Feature feature) {
      vec4 color = applyInstanceColor(readColor(at));
      /* Edges without a colour of their own differ from their surface, so that they are seen on it. */
      if (u_edgeColor.a >= 0.0) color = u_edgeColor;
      else if (u_edgeColor.a == -1.0) color = vec4(shadeEdge(color.rgb), 1.0);
      if ((feature.flags & kLineRgb) != 0u) color.rgb = feature.lineColor.rgb;
      if ((feature.flags & kLineAlpha) != 0u) color.a = feature.lineColor.a;
      color.a = applyTransparencyFlag(color.a, feature);
      #if OUTPUT <= 1
        color.rgb = applyViewColors(color.rgb);
        /* Where the view gives all the same colour, surfaces too. */
        if (u_monochrome.a == 1.0) color.rgb = shadeEdge(color.rgb);
      #endif
      return color;
    }

    /* In device pixels. */
    float getLineWidth(Feature feature) {
      float width = u_lineWeight;
      #if INSTANCED
        if (u_instanceFlags.y == 1 && (a_instanceOverrides.x & kWeight) != 0u) width = float(a_instanceOverrides.y);
      #endif
      if ((feature.flags & kWeight) != 0u) width = feature.weight;
      #if OUTPUT == 3
        width += 1.0;
      #endif
      return width * u_frustum.w;
    }

    uint getLinePattern(Feature feature) {
      int code = (feature.flags & kLineCode) == 0u ? -1 : int(feature.lineCode);
      #if INSTANCED
        if (code < 0 && u_instanceFlags.y == 1 && (a_instanceOverrides.x & kLineCode) != 0u) code = int(a_instanceOverrides.z);
      #endif
      if (code < 0) return u_linePattern;
      uvec4 bytes = texelFetch(u_lineCodes, ivec2(0, code), 0);
      return bytes.x | (bytes.y << 8u) | (bytes.z << 16u) | (bytes.w << 24u);
    }

    bool isBehindFront(vec3 point) { return u_frustum.z > 0.0 && point.z > -u_frustum.x; }

    /*
     * Moves a point that lies behind the front of the view along its line to the front. Thin lines need it too: some drivers
     * leave out those that end behind the eye.
     */
    vec3 clipToFront(vec3 point, vec3 other) {
      float front = -u_frustum.x;
      if (!isBehindFront(point) || other.z >= front) return point;
      return mix(point, other, (point.z - front) / (point.z - other.z));
    }

    #if HELD
      /* Where surfaces lie behind the line. */
      out float v_opacity;
      /* The middle of the line in clip space. */
      out vec3 v_middle;

      /*
       * Lines that run beside each other cover a third of what lies below, from wherever they are seen. Each is a pixel wide
       * at least, so from afar they would hide the ground. Returns how far apart they look if they lead across the view, in
       * parts of what lets them be opaque.
       */
      float getSeenGap(ivec2 vertex, vec3 here) {
        /* See LineDensity. */
        uint code = readLast(vertex) >> 27u;
        if (code == 0u) return 1e6;
        float gap = 0.01 * exp2(0.5 * float(code));
        vec3 up = u_modelView[2].xyz;
        bool isPerspective = u_frustum.z > 0.0;
        float area = isPerspective ? dot(up, here) / here.z : up.z;
        float pixelsPerUnit = 0.5 * u_viewport.y * u_projection[1][1] / (isPerspective ? abs(here.z) : 1.0);
        return pixelsPerUnit * gap * abs(area) / (2.8 * u_frustum.w);
      }

      /* Lines that lead away look shorter, and so farther apart. */
      float getOpacity(float seenGap, vec3 here, vec3 other) {
        vec3 along = normalize(other - here);
        vec2 side = u_frustum.z > 0.0 ? along.xy - here.xy * along.z / here.z : along.xy;
        return min(seenGap / max(length(side), 1e-6), 1.0);
      }
    #endif

    vec4 toClip(vec3 eyePosition) { return u_projection * vec4(eyePosition, 1.0); }

    /* In device pixels. */
    vec2 toWindow(vec4 position) { return position.xy / position.w * 0.5 * u_viewport; }

    /* Moves a point by device pixels. */
    vec4 moveInWindow(vec4 position, vec2 offset) {
      return vec4(position.xy + offset * 2.0 / u_viewport * position.w, position.zw);
    }

    /* Puts a corner beside its line. */
    vec4 placeCorner(vec4 position, vec2 offset) {
      #if HELD
        v_middle = position.xyz;
      #endif
      return moveInWindow(position, offset);
    }`,
  fragment: /* glsl */ `
    in vec4 v_color;
    #if !THIN
      flat in uint v_pattern;
    #endif

    #if HELD
      in float v_opacity;
      in vec3 v_middle;

      float readDepth(ivec2 pixel) { return texelFetch(u_sceneDepth, pixel, 0).r; }

      /* Where a surface ends, only one of the neighbours belongs to it; none does where it is a pixel wide. */
      float getSlope(float before, float here, float after) {
        vec2 slopes = vec2(here - before, after - here);
        if (slopes.x * slopes.y <= 0.0) return 0.0;
        return abs(slopes.x) < abs(slopes.y) ? slopes.x : slopes.y;
      }

      /*
       * Whether the middle of a line or dot lies below the surface that is drawn at this pixel. Depths change evenly over a
       * plane, so the neighbours tell how deep the surface is there. Otherwise a line that lies on a slanted surface would
       * be hidden by every other pixel.
       */
      bool isBelowSurface(vec2 toMiddle, float depth) {
        ivec2 pixel = ivec2(gl_FragCoord.xy);
        float here = readDepth(pixel);
        vec2 before = vec2(readDepth(pixel - ivec2(1, 0)), readDepth(pixel - ivec2(0, 1)));
        vec2 after = vec2(readDepth(pixel + ivec2(1, 0)), readDepth(pixel + ivec2(0, 1)));
        vec2 slope = vec2(getSlope(before.x, here, after.x), getSlope(before.y, here, after.y));
        /* Where two sides of a body meet, both count. One pixel before the background is no side. */
        vec2 sides = min(min(abs(here - before), abs(after - here)), 4e-3 * here);
        float steepness = dot(max(abs(slope), sides), vec2(1.0));
        gl_FragDepth = max(depth, here - dot(slope, u_depthPlace) + 0.5 * steepness);
        depth += u_slack * (steepness + 7e-4 * here);
        depth -= u_surfaceOffset.x * max(abs(slope.x), abs(slope.y)) + u_surfaceOffset.y * here;
        vec2 toLine = toMiddle - u_depthPlace;
        if (depth >= here + dot(slope, toLine)) return false;

        /*
         * In a corner, such as that of a wall and the floor, the surface ends at the line: only the neighbours that lie away
         * from the line tell how deep it is there, if the next ones agree.
         */
        vec2 next = vec2(toLine.x > 0.0 ? before.x : after.x, toLine.y > 0.0 ? before.y : after.y);
        vec2 distances = abs(toLine);
        if (depth < here + dot(here - next, distances)) return true;
        ivec2 away = ivec2(toLine.x > 0.0 ? -2 : 2, toLine.y > 0.0 ? -2 : 2);
        vec2 last = vec2(readDepth(pixel + ivec2(away.x, 0)), readDepth(pixel + ivec2(0, away.y)));
        return dot(abs(here - 2.0 * next + last) - 0.1 * abs(here - next), distances) > 0.0;
      }
    #endif`,
};

/**
 * The end of the fragment shaders of `edge` and `polyline`. It goes after their own functions, as
 * GLSL wants `getKind`, `isHidden` and `getPatternDistance` declared before they are called.
 * `isHidden` also writes `gl_FragDepth`, so the scaling of that depth has to follow it. Comparing
 * its result with `u_isHiddenEdge` lets one shader serve both passes: one keeps what the other
 * discards. `v_middle` is in clip space, and multiplying by `gl_FragCoord.w`, which is 1 / w, does
 * the perspective division. Patterns repeat after 32 pixels: pixel 35 reads bit 3.
 */
const lineFragment = /* glsl */ `

    void main() {
      vec4 color = v_color;
      #if HELD
        /* Not gl_FragCoord.z, which may be the depth of another point of the pixel where edges are smoothed. */
        vec3 middle = v_middle * gl_FragCoord.w;
        vec2 toMiddle = (middle.xy + 1.0) * 0.5 * u_viewport - gl_FragCoord.xy;
        if (isHidden(toMiddle, middle.z) != u_isHiddenEdge) discard;
        /* An edge isn't hidden by its own surfaces, wherever in the pixel these have their depths. */
        if (getKind() != ${PixelGeometryType.Linear}u) gl_FragDepth *= 1.0005;
        if (readDepth(ivec2(gl_FragCoord.xy)) > 0.0) color.a *= v_opacity;
      #endif
      #if CLIP
        color = clipColor(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      #if !THIN
        if (v_pattern != 0xffffffffu) {
          uint pixel = uint(int(floor(getPatternDistance() / u_frustum.w)) & 31);
          if (((v_pattern >> pixel) & 1u) == 0u) discard;
        }
      #endif
      writeOutputs(color, getKind());
    }`;

/** Edges from their table, see `EdgeTable`: six corners each. */
export const edge: DrawSnippet = {
  name: "edge",
  drawUniforms: {
    u_edgeLUT: [
      "highp usampler2D",
      (uniform, { command }) => {
        // A texel holds four bytes of the table. A segment takes six bytes, two indices of 24 bits
        // with the low byte first; a silhouette takes ten, with two packed normals after the
        // indices. Edge 1 starts at byte 6, which is byte 2 of texel 1, so its first index is made
        // of the last two bytes of that texel and the first of the next. That is what `isEven`
        // chooses between.
        const { geometry } = command.primitive;
        // No vertex attributes are needed to find an edge: the vertex number does it. In strips,
        // vertex 16 is corner 4 of edge 2, which is at the end of the edge. Corners 2, 3 and 5 go
        // to one side of the line, the others to the opposite one. Thin lines have two vertices
        // per edge, so there vertex 5 is the end of edge 2.
        if (geometry instanceof EdgeGeometry) uniform.setTexture(geometry.texture);
      },
    ],
    /** Width of the texture, number of segments, where silhouettes begin. */
    u_edgeParams: [
      "ivec3",
      (uniform, { command }) => {
        const { geometry } = command.primitive;
        // Edges numbered below the number of segments are plain; the rest are silhouettes. Those
        // are drawn where one of their two normals faces the eye and the other faces away, that
        // is, unless both dot products have the same sign. Otherwise the vertices stay at
        // `kNowhere`, where `main` puts them before any early return. The check has to give the
        // same answer at all vertices of an edge, so it uses the start point for both ends.
        if (!(geometry instanceof EdgeGeometry)) return;
        // The padding moves the silhouettes to where their reading can begin. The shader knows two
        // layouts, from byte 0 or from byte 2 of a texel, so the sum below has to be even.
        const { width, numSegments, silhouettePadding } = geometry.table;
        // With 3 segments and a padding of 2, silhouettes begin at byte 20. Edge 4 is then the
        // second silhouette and starts at byte 30, in the middle of texel 7.
        uniform.setInt3(width, numSegments, numSegments * 6 + silhouettePadding);
      },
    ],
    /** How many bits of an edge's indices are those of vertices, see `EdgeTable`. */
    u_indexBits: [
      "int",
      (uniform, { command }) => {
        const { geometry } = command.primitive;
        // Tables with breadths use the upper bits of both indices for a code: the start index
        // gives its low four bits, the end index the rest. The shader must mask these off before
        // it looks up vertices, or it would read far beyond them. Without breadths all 24 bits
        // belong to the index and the mask changes nothing.
        const hasBreadths = geometry instanceof EdgeGeometry && geometry.table.hasBreadths;
        // The code is logarithmic, with eight steps for each doubling: 64 stands for a breadth of
        // 1, 72 for 2 and 0 for 1/256.
        uniform.setInt(hasBreadths ? indexBitsBesideBreadth : 24);
      },
    ],
    /** Whether edges of bodies that look small are paler. Without colours, all are that lie close together: see `denseEdges`. */
    u_fadesByBreadth: [
      "bool",
      (uniform, { command }) => {
        const { renderMode } = command.branch.viewFlags;
        // Edges fade by how broad their body looks in CSS pixels: at 3 or less they are gone, at 9
        // half opaque, from 15 on fully opaque. In the other render modes they keep their alpha
        // here.
        const hasColors = renderMode === RenderMode.SmoothShade || renderMode === RenderMode.SolidFill;
        const { geometry } = command.primitive;
        // The table must have breadths as well. Without them the bits above the index are 0, which
        // would be read as the smallest breadth and make the edges vanish.
        uniform.setInt(hasColors && geometry instanceof EdgeGeometry && geometry.table.hasBreadths ? 1 : 0);
      },
    ],
  },
  vertex: /* glsl */ `
    #if !THIN
      out float v_distance;
    #endif
    flat out uint v_kind;
    uvec4 readEdgeTexel(int index) { return texelFetch(u_edgeLUT, findTexel(index, u_edgeParams.x), 0); }

    int toIndex(uint low, uint middle, uint high) { return int(low | (middle << 8u) | (high << 16u)); }

    vec3 decodeEdgeNormal(uint x, uint y) {
      vec2 xy = vec2(x, y) / 127.5 - 1.0;
      vec3 normal = vec3(xy, 1.0 - abs(xy.x) - abs(xy.y));
      if (normal.z < 0.0) {
        normal.xy = (1.0 - abs(normal.yx)) * vec2(normal.x < 0.0 ? -1.0 : 1.0, normal.y < 0.0 ? -1.0 : 1.0);
      }
      return u_normalMatrix * turnInstance(normal);
    }

    /*
     * Where a direction in eye space leads in the window: a unit vector, or zero. Silhouettes lie beside their surface, which
     * is so steep there that it would hide half of them.
     */
    vec2 getWindowDirection(vec3 direction, vec4 position) {
      vec4 moved = u_projection * vec4(direction, 0.0);
      vec2 window = (moved.xy * position.w - position.xy * moved.w) * u_viewport;
      float size = length(window);
      return size > 0.0 ? window / size : vec2(0.0);
    }

    /* Edges of small bodies would darken all from afar. Tiles that are seen from there have none of them. */
    float getEdgeOpacity(float breadth, vec3 eyePosition) {
      float pixelsPerUnit = 0.5 * u_viewport.y * u_projection[1][1] / (u_frustum.z > 0.0 ? max(-eyePosition.z, u_frustum.x) : 1.0);
      return clamp((breadth * getScale() * pixelsPerUnit / u_frustum.w - 3.0) / 12.0, 0.0, 1.0);
    }

    void main() {
      #if THIN
        int edge = gl_VertexID >> 1;
        bool isEnd = (gl_VertexID & 1) == 1;
      #else
        int edge = findTexel(gl_VertexID, 6).y;
        int corner = gl_VertexID - edge * 6;
        /* Corners 0 to 2 and 3 to 5 are the two triangles. */
        bool isEnd = corner == 1 || corner >= 4;
      #endif
      bool isSilhouette = edge >= u_edgeParams.y;
      int at = isSilhouette ? u_edgeParams.z + (edge - u_edgeParams.y) * 10 : edge * 6;
      uvec4 a = readEdgeTexel((at >> 2));
      uvec4 b = readEdgeTexel((at >> 2) + 1);
      bool isEven = (at & 3) == 0;
      int startIndex = isEven ? toIndex(a.x, a.y, a.z) : toIndex(a.z, a.w, b.x);
      int endIndex = isEven ? toIndex(a.w, b.x, b.y) : toIndex(b.y, b.z, b.w);
      int indexMask = (1 << u_indexBits) - 1;
      ivec2 start = findVertex(startIndex & indexMask);
      ivec2 end = findVertex(endIndex & indexMask);

      uint featureIndex = getFeatureIndex(start);
      Feature feature = readFeature(featureIndex);
      vec4 color = getLineColor(start, feature);
      gl_Position = kNowhere;
      if (isOmitted(feature) || isOtherAlpha(color.a)) return;
      vec3 startPoint = toEyeSpace(THIN == 1 && isEnd ? end : start);
      #if THIN
        vec3 otherPoint = startPoint;
        if (isSilhouette || isBehindFront(startPoint)) otherPoint = toEyeSpace(isEnd ? start : end);
      #endif
      vec3 outward = vec3(0.0);
      if (isSilhouette) {
        uvec4 c = readEdgeTexel((at >> 2) + 2);
        uvec4 normals = isEven ? uvec4(b.zw, c.xy) : c;
        #if THIN
          /* Both ends have to agree. */
          vec3 toEye = getToEye(isEnd ? otherPoint : startPoint);
        #else
          vec3 toEye = getToEye(startPoint);
        #endif
        vec3 left = decodeEdgeNormal(normals.x, normals.y);
        vec3 right = decodeEdgeNormal(normals.z, normals.w);
        if (dot(left, toEye) * dot(right, toEye) > 0.0) return;
        outward = left + right;
      }
      v_color = color;
      if (u_fadesByBreadth) {
        int code = (startIndex >> u_indexBits) | ((endIndex >> u_indexBits) << 4);
        v_color.a *= getEdgeOpacity(exp2(float(code) / 8.0 - 8.0), startPoint);
      }
      v_kind = isSilhouette ? u_lineKind + 1u : u_lineKind;
      #if HELD
        v_opacity = 1.0;
      #endif
      #if THIN
        startPoint = clipToFront(startPoint, otherPoint);
        gl_Position = toClip(startPoint);
        gl_Position = moveInWindow(gl_Position, getWindowDirection(outward, gl_Position) * 0.5);
        gl_Position = placeCorner(gl_Position, vec2(0.0));
        setOutputs(startPoint, featureIndex, feature);
      #else
        vec3 endPoint = toEyeSpace(end);
        vec3 p0 = clipToFront(startPoint, endPoint);
        vec3 p1 = clipToFront(endPoint, startPoint);
        vec4 c0 = toClip(p0);
        vec4 c1 = toClip(p1);
        if (c0.w <= 0.0 || c1.w <= 0.0) return;
        vec2 along = toWindow(c1) - toWindow(c0);
        float pixels = length(along);
        along = pixels > 1e-4 ? along / pixels : vec2(1.0, 0.0);

        float side = corner == 2 || corner == 3 || corner == 5 ? 0.5 : -0.5;
        gl_Position = isEnd ? c1 : c0;
        float lineWidth = getLineWidth(feature);
        gl_Position = moveInWindow(gl_Position, getWindowDirection(outward, gl_Position) * 0.5 * lineWidth);
        gl_Position = placeCorner(gl_Position, vec2(-along.y, along.x) * side * lineWidth);
        v_pattern = getLinePattern(feature);
        v_distance = isEnd ? pixels * gl_Position.w : 0.0;
        setOutputs(isEnd ? p1 : p0, featureIndex, feature);
      #endif
    }`,
  fragment: /* glsl */ `
    flat in uint v_kind;
    uint getKind() { return v_kind; }

    #if HELD
      /* Whether depths that change so from one pixel to the next are those of one plane, or of parallel ones. */
      bool isSameSlope(float slope, float other, float depth) {
        return abs(slope - other) < 0.03 * abs(slope) + 1e-6 * depth;
      }

      /*
       * Whether surfaces hide an edge. Their depths are known at one place in each pixel, and change evenly over a plane. So
       * the pixels in a row or column that leads across the edge tell how deep the surfaces on both sides are right at the
       * edge: the pixel whose place is nearest to it, those before, and two after it on the other side of the edge.
       */
      bool isHidden(vec2 toMiddle, float depth) {
        vec2 middle = gl_FragCoord.xy + toMiddle;
        vec2 alongX = dFdx(middle);
        vec2 alongY = dFdy(middle);
        bool isLevel = alongX.x >= alongY.y;
        vec2 across = isLevel ? vec2(0.0, 1.0) : vec2(1.0, 0.0);
        /* How the edge goes on to the next column, or row. */
        vec3 along = isLevel ? vec3(alongX, dFdx(depth)) : vec3(alongY, dFdy(depth));
        along /= max(isLevel ? along.x : along.y, 0.25);

        /* Wide edges are hidden pixel by pixel. */
        vec2 own = gl_FragCoord.xy + u_depthPlace;
        vec2 place = own + round(clamp(middle - own, -1.0, 1.0));
        vec3 edge = vec3(middle, depth) + along * dot(place - middle, 1.0 - across);
        place = mix(place, own + round(clamp(edge.xy - own, -1.0, 1.0)), across);
        float toEdge = dot(edge.xy - place, across);
        ivec2 next = ivec2(toEdge < 0.0 ? -across : across);
        toEdge = abs(toEdge);

        ivec2 pixel = ivec2(floor(place - u_depthPlace));
        float here = readDepth(pixel);
        vec2 after = vec2(readDepth(pixel + next), readDepth(pixel + 2 * next));
        float before = readDepth(pixel - next);
        float slope = here - before;
        float slopeAfter = after.x - here;
        float slopeBeyond = after.y - after.x;
        /* How much the depth changes over a length in the world that looks a pixel long. */
        float pixelDepth = u_projection[2][2] + (u_frustum.z > 0.0 ? here : 0.0);
        pixelDepth *= 2.0 / (u_viewport.y * u_projection[1][1]);
        /* The edge's own surfaces must not hide it where samples are compared. */
        float reach = max(0.8, 1.2 * abs(dot(toMiddle, across)));
        gl_FragDepth = edge.z + reach * max(abs(slope), abs(slopeBeyond)) + 0.5 * pixelDepth;

        float steepness = min(abs(slope), abs(slopeAfter));
        float seen = edge.z - u_surfaceOffset.x * steepness - u_surfaceOffset.y * here;
        float nearest = seen + u_slack * (steepness + pixelDepth);
        if (isSameSlope(slopeAfter, slopeBeyond, here)) return nearest < here + toEdge * slopeAfter;
        bool isPlane = isSameSlope(slope, before - readDepth(pixel - 2 * next), here);
        /* Where a wall stands on the ground, each hides what lies behind it. */
        if (here + slope <= after.x && after.x - slopeBeyond <= here) {
          bool isPlaneBeyond = isSameSlope(slopeBeyond, readDepth(pixel + 3 * next) - after.y, here);
          if (isPlaneBeyond && nearest < after.x - (1.0 - toEdge) * slopeBeyond) return true;
          if (isPlane && nearest < here + toEdge * slope) return true;
        }
        if (nearest >= here + toEdge * slope) return false;
        /* Samples tell better where the surface ends. */
        if (!u_hasSamples && (isPlane || isSameSlope(slope, slopeBeyond, here))) return true;

        /* Where the surface is narrow or ends, the edge may lie between both sides, or on the other one. */
        float steepest = 30.0 * pixelDepth;
        if (nearest >= here + toEdge * clamp(slopeAfter, -steepest, steepest)) return false;
        float slack = u_slack * (min(abs(slopeBeyond), abs(slopeAfter)) + pixelDepth);
        return abs(seen - after.x + (1.0 - toEdge) * slopeBeyond) > slack;
      }
    #endif
    #if !THIN
      in float v_distance;
      float getPatternDistance() { return v_distance * gl_FragCoord.w; }
    #endif
    ${lineFragment}`,
};

/** Lines, see `PolylineStrip`. */
export const polyline: DrawSnippet = {
  name: "polyline",
  drawUniforms: {
    /** Whether patterns go on along the whole line. */
    u_hasDistances: [
      "bool",
      (uniform, { command }) => {
        // The corner's number is a sum that the shader takes apart from the top: 96 for the middle
        // of the line, 48 for the end of a segment, 24 for the opposite side, and a rest that
        // tells the kind of joint. So 78 is 48 + 24 + 6: the end, the other side, and a corner
        // shared by both strips. Such a corner is moved out by at most twice half the width. Where
        // the line turns by 120 degrees or more, the plain offset is used, as the joint would
        // become a spike.
        const { geometry } = command.primitive;
        // With distances, `v_distance` is a length in the world, so a pattern runs on over the
        // vertices. In perspective its scale is rounded to a power of two: 3 and 5 pixels per unit
        // both become 4, so the pattern keeps still while the scale changes a little. Without
        // distances it counts pixels from the start of each segment. These are multiplied by w at
        // the corner and divided by it in the fragment shader, which undoes the perspective
        // interpolation; otherwise dashes would be unevenly long on the screen.
        uniform.setInt(geometry instanceof PolylineGeometry && geometry.hasDistances ? 1 : 0);
      },
    ],
  },
  vertex: /* glsl */ `
    /* The vertex, the one before it, the one after it and the corner's number. */
    in uvec4 a_corner;
    in float a_distance;
    #if !THIN
      out float v_distance;
    #endif

    vec2 getDirection(vec2 from, vec2 to, vec2 fallback) {
      vec2 along = to - from;
      float size = length(along);
      return size > 1e-3 ? along / size : fallback;
    }

    void main() {
      ivec2 vertex = findVertex(int(a_corner.x));
      uint featureIndex = getFeatureIndex(vertex);
      Feature feature = readFeature(featureIndex);
      vec4 color = getLineColor(vertex, feature);
      gl_Position = kNowhere;
      if (isOmitted(feature) || isOtherAlpha(color.a)) return;
      v_color = color;
      #if THIN
        vec3 eyePosition = toEyeSpace(vertex);
        bool needsOther = isBehindFront(eyePosition);
        #if HELD
          v_opacity = 1.0;
          float seenGap = getSeenGap(vertex, eyePosition);
          /* No line looks more than twice as long as it is. */
          needsOther = needsOther || seenGap < 2.0;
        #endif
        if (needsOther) {
          vec3 otherEnd = toEyeSpace(findVertex(int(a_corner.w >= 48u ? a_corner.y : a_corner.z)));
          #if HELD
            if (seenGap < 2.0) v_opacity = getOpacity(seenGap, eyePosition, otherEnd);
          #endif
          eyePosition = clipToFront(eyePosition, otherEnd);
        }
        gl_Position = toClip(eyePosition);
        #if HELD
          v_middle = gl_Position.xyz;
        #endif
        setOutputs(eyePosition, featureIndex, feature);
        return;
      #endif

      /* See computeParam: what kind of corner it is, which side it goes to, and which end of the segment it is at. */
      uint param = a_corner.w;
      bool isInMiddle = param >= 96u;
      if (isInMiddle) param -= 96u;
      bool isEnd = param >= 48u;
      if (isEnd) param -= 48u;
      bool isNegated = param >= 24u;
      if (isNegated) param -= 24u;

      uint beforeIndex = a_corner.y;
      uint afterIndex = a_corner.z;
      /* In a loop, as compilers write out each call: without a graphics card, two would take them a tenth longer. */
      vec3 point = vec3(0.0);
      vec3 other = vec3(0.0);
      ivec2 place = findVertex(int(isEnd ? beforeIndex : afterIndex));
      for (int i = 0; i < 2; i++) {
        other = point;
        point = toEyeSpace(place);
        place = vertex;
      }
      vec3 here = clipToFront(point, other);
      vec4 position = toClip(here);
      vec4 otherPosition = toClip(clipToFront(other, point));
      if (position.w <= 0.0 || otherPosition.w <= 0.0) return;
      vec2 window = toWindow(position);
      vec2 otherWindow = toWindow(otherPosition);
      vec2 along = isEnd ? getDirection(otherWindow, window, vec2(1.0, 0.0)) : getDirection(window, otherWindow, vec2(1.0, 0.0));
      vec2 offset = vec2(-along.y, along.x);
      #if HELD
        v_opacity = getOpacity(getSeenGap(vertex, point), point, other);
      #endif
      setOutputs(here, featureIndex, feature);
      if (param == 6u || param == 12u) {
        vec3 third = toEyeSpace(findVertex(int(isEnd ? afterIndex : beforeIndex)));
        vec4 thirdPosition = toClip(clipToFront(third, point));
        vec2 thirdWindow = thirdPosition.w > 0.0 ? toWindow(thirdPosition) : window;
        vec2 next = isEnd ? getDirection(window, thirdWindow, along) : getDirection(thirdWindow, window, along);
        if (param == 12u) offset = getDirection(next, along, vec2(0.0)) * (isEnd ? 1.0 : -1.0);
        else {
          /* The corner of both strips, unless that would be a spike. */
          vec2 middle = offset + vec2(-next.y, next.x);
          float size = dot(middle, middle);
          if (size > 1.0) offset = middle * 2.0 / size;
        }
      }
      if (isInMiddle) offset = vec2(0.0);
      else if (isNegated) offset = -offset;
      gl_Position = placeCorner(position, offset * 0.5 * getLineWidth(feature));
      #if !THIN
        v_pattern = getLinePattern(feature);
        v_distance = u_hasDistances ? a_distance * getScale() : isEnd ? distance(window, otherWindow) * gl_Position.w : 0.0;
      #endif
    }`,
  fragment: /* glsl */ `
    uint getKind() { return u_lineKind; }
    #if HELD
      bool isHidden(vec2 toMiddle, float depth) { return isBelowSurface(toMiddle, depth); }
    #endif
    #if !THIN
      /* In device pixels, times w; in units of the world for lines with distances. */
      in float v_distance;

      /*
       * In device pixels. Patterns go evenly over the screen where each segment has its own. Others stay where they are in the
       * world while a view turns: their size changes only where it would be half as large or twice as large as it should.
       */
      float getPatternDistance() {
        if (!u_hasDistances) return v_distance * gl_FragCoord.w;
        float scale = u_pixelsPerUnit * gl_FragCoord.w;
        return v_distance * (u_frustum.z > 0.0 ? exp2(round(log2(scale))) : scale);
      }
    #endif
    ${lineFragment}`,
};

/** Dots. */
export const pointString: DrawSnippet = {
  name: "pointString",
  vertex: /* glsl */ `
    out float v_size;

    void main() {
      ivec2 vertex = findVertex(gl_VertexID);
      uint featureIndex = getFeatureIndex(vertex);
      Feature feature = readFeature(featureIndex);
      vec4 color = getLineColor(vertex, feature);
      gl_Position = kNowhere;
      gl_PointSize = 1.0;
      if (isOmitted(feature) || isOtherAlpha(color.a)) return;
      vec3 eyePosition = toEyeSpace(vertex);
      gl_Position = toClip(eyePosition);
      v_size = getLineWidth(feature);
      gl_PointSize = v_size;
      v_color = color;
      v_pattern = 0xffffffffu;
      setOutputs(eyePosition, featureIndex, feature);
    }`,
  fragment: /* glsl */ `
    in float v_size;

    void main() {
      vec4 color = v_color;
      #if HELD
        if (isBelowSurface(v_size * (vec2(0.5) - gl_PointCoord) * vec2(1.0, -1.0), gl_FragCoord.z)) discard;
      #endif
      #if CLIP
        color = clipColor(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      /* Large dots are round. */
      if (v_size > 4.0 && distance(gl_PointCoord, vec2(0.5)) > 0.5) discard;
      writeOutputs(color, 3u);
    }`,
};
