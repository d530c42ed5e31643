/*
 * Draws random boxes and compares the pixels with a second, much simpler way to find what is seen:
 * following one line through each pixel. `showBoxes` puts the boxes on the screen and also returns
 * them as plain data, from which `lookAt` and `look` work out the nearest surface, its depth and
 * its colour. All scenes come from one seeded sequence of numbers, so an added, removed or moved
 * call of `random` changes every later choice for that seed. Pixels near borders, or with colours
 * that are hard to predict, are left out.
 */
import { expect, test } from "vitest";
import { Frustum } from "#common/frustum/Frustum.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { Pixel, type PixelBuffer } from "#frontend/render/Pixel.ts";
import { type ClipPrimitive, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { type TestBox, TestScene } from "./testing/TestScene.ts";

const width = 60;
const height = 50;
/**
 * In pixels from a pixel's centre: 0.5 is its border, and 1 the centre of its neighbour.
 */
const offsets = [-1, -0.5, 0.5, 1];

/** A box that was placed in the world, and the clips that cut it. */
interface PlacedBox extends TestBox {
  /**
   * From the world to the coordinates in which `low` and `high` are given.
   */
  readonly toBox: Transform;
  /**
   * These are in world coordinates, unlike the box.
   */
  readonly clips: readonly ClipVector[];
}

function createRotation(random: SeededRandom): Matrix3d {
  const axis = Vector3d.create(random.between(-1, 1), random.between(-1, 1), random.between(-1, 1));
  return (
    Matrix3d.createRotationAroundVector(axis, Angle.createDegrees(random.between(0, 360))) ?? Matrix3d.createIdentity()
  );
}

function createPoint(random: SeededRandom, size: number): Point3d {
  return Point3d.create(random.between(-size, size), random.between(-size, size), random.between(-size, size));
}

/** Prisms and holes with polygons that may be concave or cross themselves. */
function createClip(random: SeededRandom): ClipVector {
  const primitives: ClipPrimitive[] = [];
  for (let i = random.integer(1, 2); i > 0; i--) {
    const polygon = Array.from({ length: random.integer(3, 6) }, () => createPoint(random, 10));
    const transform = Transform.createOriginAndMatrix(createPoint(random, 3), createRotation(random));
    const isMask = random.next() < 0.5;
    // With `low` at most 0 and `high` at least 0, the two ends can't change places. Either may be
    // left out.
    const low = random.next() < 0.5 ? undefined : random.between(-8, 0);
    const high = random.next() < 0.5 ? undefined : random.between(0, 8);
    const shape = ClipShape.createShape(polygon, low, high, transform, isMask);
    // A polygon may yield no shape, so there can be fewer primitives than were asked for.
    if (shape) primitives.push(shape);
  }
  return ClipVector.createCapture(primitives);
}

/** A view of the middle of the world. */
function createFrustum(random: SeededRandom): Frustum {
  const frustum = new Frustum();
  const rotation = createRotation(random);
  // At 1, front and rear are equally large and the view is parallel. Below that, the front is
  // smaller, which gives perspective.
  const fraction = random.next() < 0.5 ? 1 : random.between(0.1, 0.9);
  for (let corner = 0; corner < 8; corner++) {
    const scale = corner >= 4 ? fraction : 1;
    // The bits of the number choose the side: 1 for x, 2 for y, 4 for the front. With a fraction
    // of 0.5, corner 5 is at (6, -5, 20) before the rotation.
    const point = Point3d.create(corner & 1 ? 12 : -12, corner & 2 ? 10 : -10, corner >= 4 ? 20 : -20);
    frustum.points[corner].setFromPoint3d(rotation.multiplyXYZ(point.x * scale, point.y * scale, point.z));
  }
  return frustum;
}

interface SeenPoint {
  /** The nearest box; -1 for none. */
  readonly index: number;
  /** How far along the line it is. */
  readonly fraction: number;
  /**
   * Red, green and blue from 0 to 255, not rounded.
   */
  readonly color: readonly number[];
  /** Whether several translucent boxes lie before it, whose colours are only mixed roughly, or one that the front cuts. */
  readonly isMixed: boolean;
}

/** Returns what is seen along a line. */
function look(boxes: readonly PlacedBox[], front: Point3d, rear: Point3d): SeenPoint {
  const surfaces: { index: number; fraction: number; color: ColorDef }[] = [];
  let isCutGlass = false;
  boxes.forEach(({ low, high, toBox, clips, color }, index) => {
    // The line is moved into the box's coordinates, where the sides follow the axes. Fractions
    // along it stay the same, so they can be compared between boxes.
    const [a, b] = [toBox.multiplyPoint3d(front).toArray(), toBox.multiplyPoint3d(rear).toArray()];
    let [enter, leave] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
    for (let axis = 0; axis < 3; axis++) {
      // Where the line crosses the two planes of this axis. From 20 to -20, a box between 0 and 5
      // is crossed at 0.5 and 0.375: it is entered at 0.375 and left at 0.5.
      const at = [low, high].map((corner) => (corner[axis] - a[axis]) / (b[axis] - a[axis]));
      enter = Math.max(enter, Math.min(...at));
      leave = Math.min(leave, Math.max(...at));
    }
    // The line leaves by one axis before it has entered by another, so it misses the box.
    if (enter >= leave) return;
    if (!color.isOpaque && enter < 0 && leave > 0) isCutGlass = true;
    // The second one is hidden, or not drawn: glass has no backs.
    const fraction = [enter, leave].find((at) => {
      const point = front.interpolate(at, rear);
      return at >= 0 && at <= 1 && clips.every((clip) => clip.isPointOnOrInside(point));
    });
    if (fraction !== undefined) surfaces.push({ index, fraction, color });
  });
  surfaces.sort((p, q) => p.fraction - q.fraction);
  const ground = surfaces.findIndex(({ color }) => color.isOpaque);
  // What lies behind the nearest opaque surface has no part in the colour.
  const glass = ground < 0 ? surfaces : surfaces.slice(0, ground);
  let { r, g, b } = (surfaces[ground]?.color ?? ColorDef.white).colors;
  // Mixes from the rear to the front, as each glass covers what is already there. At an alpha of
  // 0.5, a red of 55 over 255 gives 155.
  for (const { color } of glass.reverse()) {
    const [above, alpha] = [color.colors, 1 - color.getTransparency() / 255];
    r += (above.r - r) * alpha;
    g += (above.g - g) * alpha;
    b += (above.b - b) * alpha;
  }
  // Where there is nothing, the line ends at the rear, at 1.
  const { index, fraction } = surfaces[0] ?? { index: -1, fraction: 1 };
  return { index, fraction, color: [r, g, b], isMixed: isCutGlass || glass.length > 1 };
}

/** Shows batches of boxes, each in a place of its own and some cut. Returns what should be seen of them. */
function showBoxes(random: SeededRandom, scene: TestScene, viewClip: ClipVector | undefined): PlacedBox[] {
  const placed: PlacedBox[] = [];
  const graphics = Array.from({ length: 4 }, (_, batch) => {
    // The identifiers run from 0x10 to 0x42, so no two boxes share one and a pixel tells which box
    // it shows.
    const boxes = Array.from({ length: 3 }, (_, i) => createBox(random, `0x${batch + 1}${i}`));
    const transform = Transform.createOriginAndMatrix(createPoint(random, 4), createRotation(random));
    const branchClip = random.next() < 0.5 ? createClip(random) : undefined;
    const clips = [viewClip, branchClip].filter((clip) => clip !== undefined);
    const toBox = expectDefined(transform.inverse());
    for (const part of boxes) {
      const color = overrideColor(random, scene, part);
      // Hidden boxes are still part of the graphics but not of the expected ones: the symbology
      // has to keep them from being drawn.
      if (color) placed.push({ ...part, color, toBox, clips });
    }
    const branch = new GraphicBranch();
    branch.add(scene.createBoxes(boxes, undefined, random.next() < 0.5));
    const clipVolume = branchClip && scene.system.createClipVolume(branchClip);
    return scene.system.createGraphicBranch(branch, transform, { clipVolume });
  });
  // By now `overrideColor` has gone through all the boxes, so the overrides are complete.
  scene.target.overrideFeatureSymbology(scene.overrides);
  scene.show(...graphics);
  return placed;
}

function createBox(random: SeededRandom, id: string): TestBox {
  const low = createPoint(random, 8);
  // Nothing is subtracted, so `low` doesn't exceed `high` on any axis, as `look` can do without
  // but the mesh of a box may not.
  const high = low.plusXYZ(random.between(0, 5), random.between(0, 5), random.between(0, 5));
  return { id, low: [low.x, low.y, low.z], high: [high.x, high.y, high.z], color: createColor(random) };
}

function createColor(random: SeededRandom): ColorDef {
  return ColorDef.from(random.integer(0, 255), random.integer(0, 255), random.integer(0, 255));
}

/** Hides some elements, and colours others. Returns the colour that the element has then. */
function overrideColor(random: SeededRandom, { overrides }: TestScene, { id, color }: TestBox): ColorDef | undefined {
  if (random.next() < 0.2) {
    overrides.setNeverDrawn(id);
    return undefined;
  }
  const rgb = random.next() < 0.3 ? createColor(random) : undefined;
  const transparency = random.next() < 0.3 ? random.between(0.2, 0.9) : undefined;
  const appearance = FeatureAppearance.fromJSON({ rgb: rgb?.colors, transparency });
  overrides.override({ elementId: id, appearance });
  // Has to agree with the appearance above, in other units: a transparency of 0.5 becomes 128 of
  // 255.
  return (rgb ?? color).withTransparency(Math.round(255 * (transparency ?? 0)));
}

/** Returns what is seen at a place of the picture, in pixels. */
function lookAt(boxes: readonly PlacedBox[], { points }: Frustum, x: number, y: number): SeenPoint {
  // Corners 4 to 7 are the front and 0 to 3 the rear. Of each four, the first two are the lower
  // edge and the others the upper one.
  const [front, rear] = [4, 0].map((first) => {
    const [low, high] = [first, first + 2].map((i) => points[i].interpolate(x / width, points[i + 1]));
    // Rows count from the top, heights from the bottom: y = 0 is on the upper edge.
    return low.interpolate(1 - y / height, high);
  });
  return look(boxes, front, rear);
}

// In the last scene, a clip opens glass that lies before an opaque body of its mesh.
test.each([1, 3, 4, 120])("pixels show what lies first along their line: seed %s", (seed) => {
  const random = seededRandom(seed);
  using scene = new TestScene(width, height);
  scene.showPlainColors();
  const frustum = createFrustum(random);
  const clip = random.next() < 0.7 ? createClip(random) : undefined;
  scene.changePlan({ frustum, clip });
  const boxes = showBoxes(random, scene, clip);
  scene.target.drawFrame();
  // Without an image, the comparisons of colours below fail instead of passing unnoticed.
  const image = scene.target.readImage()?.data ?? new Uint8Array();
  const expected: string[] = [];
  const found: string[] = [];
  const compare = (pixels: PixelBuffer, x: number, y: number) => {
    const { index, fraction, color, isMixed } = lookAt(boxes, frustum, x + 0.5, y + 0.5);
    // Borders may lie anywhere in a pixel.
    const isSame = (other: SeenPoint) =>
      other.index === index &&
      Math.abs(other.fraction - fraction) < 0.05 &&
      other.color.every((value, i) => value === color[i]);
    // Looks at 16 places around the centre too. Only if all show the same surface in the same
    // colour and at nearly the same depth is there one right answer for the pixel.
    const isSure = offsets.every((dx) =>
      offsets.every((dy) => isSame(lookAt(boxes, frustum, x + 0.5 + dx, y + 0.5 + dy))),
    );
    if (isMixed || !isSure) return;
    const { feature, distanceFraction } = pixels.getPixel(x, y);
    const shown = image.subarray((y * width + x) * 4);
    // The buffer counts from the rear, so a surface at 0.3 of the line is expected at 0.7. Colours
    // may be off by 2 of 255 for rounding.
    const isRight =
      Math.abs(distanceFraction - (1 - fraction)) < 0.01 && color.every((value, i) => Math.abs(value - shown[i]) <= 2);
    // Both lists get an entry for the same pixel, so a difference names the place, the box
    // expected and what was there. Where there is no box, both say undefined.
    expected.push(`${x},${y}: ${boxes[index]?.id}`);
    found.push(`${x},${y}: ${feature?.elementId}${isRight ? "" : ` at ${distanceFraction} in ${shown.slice(0, 3)}`}`);
  };
  scene.target.readPixels({
    rect: { left: 0, top: 0, right: width, bottom: height },
    selector: Pixel.Selector.All,
    receiver: (pixels) => {
      for (let i = 0; i < width * height; i++) compare(expectDefined(pixels), i % width, Math.floor(i / width));
    },
  });
  // Otherwise a scene in which nearly all pixels are skipped would pass without testing much.
  expect(expected.length).toBeGreaterThan(100);
  expect(found).toEqual(expected);
});
