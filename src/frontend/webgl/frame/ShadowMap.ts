import { Frustum } from "#common/frustum/Frustum.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Camera, writeEyeToMap } from "#frontend/webgl/draw/Camera.ts";
import { type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";

/** A model this many times larger than what a view shows gets shadows only where the view is. */
const maxOversize = 6;

/** How far the sun's light reaches: the scene's depth as the sun sees it. */
export class ShadowMap implements IDisposable {
  readonly texture: AttachmentTexture;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly frameBuffer: FrameBuffer;
  private sun: Camera | undefined;
  private drawn:
    | { readonly commands: readonly DrawCommand[]; readonly key: string; readonly generation: number }
    | undefined;

  constructor(context: GlContext, drawer: CommandDrawer) {
    this.context = context;
    this.drawer = drawer;
    const size = context.capabilities.isSoftware ? 2048 : 4096;
    this.texture = new AttachmentTexture(context, size, size, texelFormats.depth16);
    this.frameBuffer = new FrameBuffer(context, [], this.texture);
  }

  /** Draws the map unless the last one still holds. Returns false when there is nothing that casts a shadow. */
  update(commands: readonly DrawCommand[], frame: FrameParams, direction: XYAndZ): boolean {
    const range = findRange(commands, frame.camera.frustum);
    if (range.isNull) return false;
    const corners = [range.low.x, range.low.y, range.low.z, range.high.x, range.high.y, range.high.z];
    const key = [direction.x, direction.y, direction.z, ...corners].join(" ");
    const { generation } = this.context;
    if (this.drawn?.commands === commands && this.drawn.key === key && this.drawn.generation === generation)
      return true;

    const frustum = createSunFrustum(range, direction);
    const isZeroToOne = this.context.capabilities.clipControl !== undefined;
    this.sun = new Camera(frustum, this.texture.width, isZeroToOne);
    const { gl } = this.context;
    this.frameBuffer.bind();
    gl.depthMask(true);
    gl.clear(gl.DEPTH_BUFFER_BIT);
    gl.disable(gl.BLEND);
    gl.enable(gl.DEPTH_TEST);
    gl.depthFunc(gl.GEQUAL);
    const { width, height } = this.texture;
    const { projection } = this.sun;
    const output = ProgramOutput.Depth;
    this.drawer.draw(commands.filter(castsShadow), {
      ...frame,
      output,
      camera: this.sun,
      projection,
      width,
      height,
      pixelRatio: 1,
    });
    this.drawn = { commands, key, generation };
    return true;
  }

  /** The volume that the map shows; `undefined` before the first one. */
  get frustum(): Frustum | undefined {
    return this.sun?.frustum;
  }

  /** How much of the world one texel of the map covers. */
  get texelSize(): number {
    return this.sun?.pixelSize ?? 0;
  }

  /** Writes the matrix from a view's eye coordinates to the map: x, y and depth from 0 to 1. */
  writeEyeToMap(camera: Camera, result: Float32Array): void {
    const isZeroToOne = this.context.capabilities.clipControl !== undefined;
    if (this.sun) writeEyeToMap(camera, this.sun, isZeroToOne, result);
  }

  dispose(): void {
    this.frameBuffer.dispose();
    this.texture.dispose();
  }
}

/** Ground and scans don't: the map would have to cover all of the earth that is seen. */
function castsShadow({ branch }: DrawCommand): boolean {
  return branch.viewFlags.shadows;
}

/** Returns the box of all batches; only the part that the view may show when they are far larger than that. */
function findRange(commands: readonly DrawCommand[], frustum: Frustum): Range3d {
  const range = Range3d.createNull();
  for (const command of commands) {
    const { batch, branch } = command;
    if (castsShadow(command) && batch && !batch.range.isNull)
      range.extendRange(branch.transform.multiplyRange(batch.range));
  }
  if (range.isNull) return range;
  const view = frustum.toRange();
  if (range.low.distance(range.high) < maxOversize * view.low.distance(view.high)) return range;
  return range.intersect(view);
}

/** Returns the volume that holds the box, as the sun sees it. */
function createSunFrustum(range: Range3d, direction: XYAndZ): Frustum {
  const toSun = Vector3d.create(-direction.x, -direction.y, -direction.z);
  const axes = Matrix3d.createRigidHeadsUp(toSun);
  const box = Range3d.createNull();
  for (const corner of range.corners()) box.extend(axes.multiplyTransposeXYZ(corner.x, corner.y, corner.z));
  // What touches the sides of the volume would be cut off by rounding.
  const margin = 0.01 * box.low.distance(box.high);
  box.expandInPlace(margin);
  const frustum = Frustum.fromRange(box);
  for (const point of frustum.points) axes.multiplyVectorInPlace(point);
  return frustum;
}
