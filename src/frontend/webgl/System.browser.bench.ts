/*
 * Times a frame of two renderers under the same load. The boxes are made once, turned into meshes
 * for either side, and seen through the same volume of space, which moves a little to the right
 * before each frame. Either side then reads a pixel back, so that the measured time includes the
 * work of the graphics card and not only the sending of commands.
 */
import {
  AmbientLight,
  BufferGeometry,
  DirectionalLight,
  Float32BufferAttribute,
  Mesh,
  MeshLambertMaterial,
  OrthographicCamera,
  Scene,
  WebGLRenderer,
} from "three";
import { test } from "vitest";
import { Frustum } from "#common/frustum/Frustum.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createBoxMesh, type TestBox, TestScene } from "./testing/TestScene.ts";

// Both draw 20,000 lit boxes in ten meshes, 240,000 triangles, and move a little before each frame.

const [width, height] = [1280, 800];
const tiles = Array.from({ length: 10 }, (_, tile) =>
  Array.from({ length: 2000 }, (_, i): TestBox => {
    // Steps that don't divide 40 scatter the boxes within a cube of that size: with 7.13, box 5
    // lies at 35.65 and box 6 at 42.78 - 40 = 2.78. Tile 7 is then moved by 80 in x and by 40 in
    // y.
    const spread = (step: number) => (i * step) % 40;
    const [x, y, z] = [spread(7.13) + (tile % 5) * 40, spread(11.71) + Math.floor(tile / 5) * 40, spread(3.37)];
    const color = ColorDef.from(100 + (i % 150), 180, 250 - (i % 150));
    return { id: `0x${(tile * 2000 + i + 32).toString(16)}`, low: [x, y, z], high: [x + 1, y + 0.6, z + 0.8], color };
  }),
);

/** A frame is done once one of its pixels can be read. */
function waitForFrame(gl: WebGL2RenderingContext | WebGLRenderingContext): void {
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
}

test("a frame of 20,000 boxes while the view moves", async ({ bench }) => {
  using scene = new TestScene(width, height);
  scene.show(...tiles.map((boxes) => scene.createBoxes(boxes)));
  let frame = 0;
  const frustum = Frustum.fromRange({ low: { x: -10, y: -10, z: -10 }, high: { x: 210, y: 90, z: 50 } });
  scene.changePlan({ frustum });

  const renderer = new WebGLRenderer();
  renderer.setSize(width, height);
  const peer = new Scene().add(new AmbientLight(), new DirectionalLight());
  const material = new MeshLambertMaterial({ vertexColors: true });
  for (const boxes of tiles) peer.add(new Mesh(createPeerGeometry(boxes), material));
  // From its first place at 100, 40, 50 this camera sees x from -10 to 210, y from -10 to 90 and z
  // from 50 down to -10, which is the range of the frustum above.
  const camera = new OrthographicCamera(-110, 110, 50, -50, 0, 60);

  await bench("System", () => {
    scene.changePlan({ frustum: frustum.transformBy(Transform.createTranslationXYZ(frame++ / 100, 0, 0)) });
    scene.target.drawFrame();
    scene.target.readImage({ rect: { left: 0, top: 0, right: 1, bottom: 1 } });
  }).run();
  await bench("peer: three", () => {
    camera.position.set(100 + frame++ / 100, 40, 50);
    renderer.render(peer, camera);
    waitForFrame(renderer.getContext());
  }).run();
  renderer.dispose();
});

function createPeerGeometry(boxes: readonly TestBox[]): BufferGeometry {
  const { points, vertIndices, colors } = createBoxMesh(boxes, false);
  if (points instanceof QPoint3dList) throw new Error("The points are quantized");
  const geometry = new BufferGeometry();
  geometry.setAttribute(
    "position",
    new Float32BufferAttribute(
      points.flatMap(({ x, y, z }) => [x, y, z]),
      3,
    ),
  );
  // The mesh keeps its colours once in a table, at most 150 of them here, and an index into it for
  // each vertex. The peer needs them spelled out per vertex, as fractions of 255.
  const { colors: table, indices } = colors.nonUniform ?? { colors: [], indices: [] };
  const rgb = Array.from(indices).flatMap((index) => {
    const { r, g, b } = ColorDef.getColors(table[index]);
    return [r / 255, g / 255, b / 255];
  });
  geometry.setAttribute("color", new Float32BufferAttribute(rgb, 3));
  geometry.setIndex(Array.from(vertIndices));
  geometry.computeVertexNormals();
  return geometry;
}
