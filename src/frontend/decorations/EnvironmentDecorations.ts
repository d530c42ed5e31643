/*
 * Draws the sky and the ground of a 3D view and keeps what they are made of between frames.
 * `decorate` runs for each frame: it starts loading a sky if there is none, adds the one that has
 * arrived, and draws the ground from cached parameters. Skies with pictures arrive later and are
 * announced through `onLoaded`, so that the owner can decorate again. `setEnvironment` discards
 * only what has changed, and `pendingSky` tells a load that is still wanted from one that has been
 * overtaken.
 */
import type { Environment } from "#common/display/Environment.ts";
import { type SkyBox, SkyCube, SkySphere, type TextureImageSpec } from "#common/display/SkyBox.ts";
import type { GraphicParams } from "#common/render/mesh/DisplayParams.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureMapping } from "#common/render/TextureMapping.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GradientMode, GradientSymb } from "#common/symbology/Gradient.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
import type { RenderSystem, SkyBoxArgs } from "#frontend/render/RenderSystem.ts";
import { loadTextureImage } from "#frontend/render/TextureLoader.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { imageElementFromBlob, imageElementFromUrl } from "#frontend/services/images.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { DecorateContext } from "./DecorateContext.ts";

/** Returns a flat square around a project, so large that its sides are far away. */
export function getSurroundings({ projectExtents }: VarnixConnection, z: number): Range3d {
  // Without extents there is no centre to build the square on. Callers have to expect a null
  // range.
  if (projectExtents.isNull) return Range3d.createNull();
  const { x, y } = projectExtents.center;
  // Twice the diagonal to each side: a project of 30 by 40 has a diagonal of 50, so the square
  // reaches 100 from the centre and is 200 wide. Both corners get the same `z`, which makes it
  // flat.
  const radius = 2 * Math.hypot(projectExtents.xLength(), projectExtents.yLength());
  return Range3d.create({ x: x - radius, y: y - radius, z }, { x: x + radius, y: y + radius, z });
}

/** Loads a picture of the sky, once people have allowed its server. */
async function loadPicture(address: string): Promise<HTMLImageElement> {
  // Relative addresses are resolved against the page. The result is null when the address can't be
  // parsed.
  const url = URL.parse(address, document.baseURI);
  // Other schemes, such as `data:` and `blob:`, involve no server that people would have to allow,
  // so they are loaded directly.
  if (!url || !/^https?:$/.test(url.protocol)) return imageElementFromUrl(address);
  const response = await AppServices.mapLayerFormatRegistry.servers.fetch(url.href);
  // `fetch` resolves for answers like 404 too, so without this check an error page would be taken
  // for a picture.
  if (!response.ok) throw new Error(`The server of a picture of the sky answers ${response.status}`);
  return imageElementFromBlob(await response.blob());
}

/** Draws the sky and the ground of a 3D view. */
export class EnvironmentDecorations implements IDisposable {
  private readonly varnix: VarnixConnection;
  private readonly onLoaded: () => void;
  private environment: Environment;
  /** `undefined` while it is to be loaded. */
  private sky: RenderGraphic | undefined;
  /**
   * Set while pictures are being loaded. It also identifies the load: a result counts only if its
   * promise is still the one in here.
   */
  private pendingSky: Promise<SkyBoxArgs | undefined> | undefined;
  /** Seen from above, and from below. */
  private groundParams: readonly [GraphicParams?, GraphicParams?] | undefined;

  /** `onLoaded` is called when a sky has arrived that wasn't there when the view was decorated. */
  constructor(varnix: VarnixConnection, environment: Environment, onLoaded: () => void) {
    this.varnix = varnix;
    this.environment = environment;
    this.onLoaded = onLoaded;
  }

  /** Takes over changes. What is the same object as before stays as it is. */
  setEnvironment(environment: Environment): void {
    // Compared by identity, here and below. An environment that was modified in place would go
    // unnoticed, so callers must pass a new object for each change.
    if (environment === this.environment) return;
    const before = this.environment;
    this.environment = environment;
    if (environment.sky !== before.sky) this.disposeSky();
    // The parameters contain the colours of the ground, so they are made anew at the next drawing.
    // They are also let go while no ground is shown.
    if (environment.ground !== before.ground || !environment.displayGround) this.groundParams = undefined;
  }

  /**
   * Adds sky and ground to one frame. Without a render system nothing can be drawn, and nothing is
   * loaded either.
   */
  decorate(context: DecorateContext): void {
    const { renderSystem } = context.viewport.target;
    if (!renderSystem) return;
    if (this.environment.displaySky) {
      // The second condition keeps each frame from starting another load while the pictures are on
      // their way. A sky of colours is set within this call, so the next line already adds it to
      // the same frame.
      if (!this.sky && !this.pendingSky) this.loadSkyBox(renderSystem);
      // The viewport disposes of the graphics it gets, but this one is needed for later frames.
      // The owner around it keeps it alive until `disposeSky`.
      if (this.sky) context.setSkyBox(new RenderGraphicOwner(this.sky));
    }
    if (this.environment.displayGround) this.drawGround(context, renderSystem);
  }

  /** Returns the square of ground that is drawn; null when none is. */
  getGroundExtents(): Range3d {
    const { displayGround, ground } = this.environment;
    return displayGround ? getSurroundings(this.varnix, ground.elevation) : Range3d.createNull();
  }

  dispose(): void {
    this.disposeSky();
  }

  // The sky

  private disposeSky(): void {
    // Clearing this makes a load that is still running ignore its result. After `dispose`, no
    // graphic is created late and `onLoaded` isn't called.
    this.pendingSky = undefined;
    this.sky?.dispose();
    this.sky = undefined;
  }

  /** A sky of colours is there at once. One of pictures comes later; if that fails, its colours do. */
  private loadSkyBox(renderSystem: RenderSystem): void {
    // Taken now, because the environment may be another one by the time the pictures arrive.
    const { sky } = this.environment;
    const colors: SkyBoxArgs = { type: "gradient", gradient: sky.gradient };
    const images = this.loadSkyImages(sky, renderSystem);
    if (!images) {
      this.sky = renderSystem.createSkyBox(colors);
      return;
    }
    // A failure becomes `undefined`, the same as a texture that wasn't found, and both lead to the
    // colours below. The promise never rejects, so it can be left without a handler.
    const pending = images.catch((error: unknown) => {
      Logger.logError(FrontendLoggerCategory.Render, error);
      return undefined;
    });
    this.pendingSky = pending;
    void pending.then((args) => {
      // Another sky may have been wanted since.
      if (this.pendingSky !== pending) return;
      // Cleared, and the sky set, before `onLoaded` is called, so that a view which decorates at
      // once finds the sky and doesn't load it again.
      this.pendingSky = undefined;
      this.sky = renderSystem.createSkyBox(args ?? colors);
      this.onLoaded();
    });
  }

  /**
   * Returns `undefined` instead of a promise when the sky has no pictures, which lets the caller
   * create it at once.
   */
  private loadSkyImages(sky: SkyBox, renderSystem: RenderSystem): Promise<SkyBoxArgs | undefined> | undefined {
    if (sky instanceof SkySphere)
      return this.loadTexture(sky.image, renderSystem).then((texture) => texture && { type: "sphere", texture });
    if (!(sky instanceof SkyCube)) return undefined;
    const { right, left, back, front, top, bottom } = sky.images;
    // The order of the six sides matters, as they are passed on without names. `Promise.all` keeps
    // it, and it rejects if a single side fails, so a cube is shown complete or not at all.
    const images = [right, left, back, front, top, bottom].map((spec) => this.loadImage(spec));
    return Promise.all(images).then((loaded) => ({ type: "cube", images: loaded }));
  }

  private async loadTexture(spec: TextureImageSpec, renderSystem: RenderSystem): Promise<RenderTexture | undefined> {
    // A valid id means a texture in the model; any other text is taken as an address.
    if (Id64.isValidId64(spec)) return renderSystem.loadTexture(spec, this.varnix);
    // The address is the key of the texture, so a later sky with the same picture finds it through
    // `findTexture` and loads nothing.
    const ownership = { varnix: this.varnix, key: spec };
    return (
      renderSystem.findTexture(spec, this.varnix) ??
      renderSystem.createTexture({ ownership, image: { source: await loadPicture(spec) } })
    );
  }

  private async loadImage(spec: TextureImageSpec): Promise<HTMLImageElement> {
    if (!Id64.isValidId64(spec)) return loadPicture(spec);
    const loaded = await loadTextureImage(spec, this.varnix);
    if (loaded) return loaded.image;
    // Thrown rather than returned as `undefined`, so that the whole cube gives way to the colours
    // instead of lacking a side.
    throw new Error(`The sky needs the texture ${spec}, which has no picture`);
  }

  // The ground

  private drawGround(context: DecorateContext, renderSystem: RenderSystem): void {
    const range = this.getGroundExtents();
    if (range.isNull) return;
    const { low, high } = range;
    // The range is flat, so `low.z` is the height of the whole ground. It decides which of the two
    // colours is seen.
    const isAbove = context.viewport.isAbove(low.z);
    // Both sides are made together and kept, so moving the eye through the ground creates no new
    // textures.
    this.groundParams ??= [this.createGroundParams(true, renderSystem), this.createGroundParams(false, renderSystem)];
    const params = this.groundParams[isAbove ? 0 : 1];
    const builder = params && context.createGraphicBuilder(GraphicType.Scene);
    if (!builder) return;
    builder.activateGraphicParams(params);
    // Goes round the square and ends where it began: for corners (0, 0) and (10, 10) that is (0,
    // 0), (10, 0), (10, 10), (0, 10), (0, 0).
    const corners = [low, { ...high, y: low.y }, high, { ...low, y: high.y }, low];
    builder.addShape(corners.map(({ x, y }) => Point3d.create(x, y, low.z)));
    context.addDecorationFromBuilder(builder);
  }

  /** `undefined` when the render system has no textures. */
  private createGroundParams(above: boolean, renderSystem: RenderSystem): GraphicParams | undefined {
    const color = above ? this.environment.ground.aboveColor : this.environment.ground.belowColor;
    // Clear at the rim, so that the ground has no end to be seen.
    const transparencies = [255, above ? 128 : 133, above ? 128 : 133];
    // The keys lie at 0, 0.25 and 0.5. Transparency runs from 0, opaque, to 255, clear: seen from
    // above, the colour goes from 255 at key 0 to 128 at 0.25 and stays there.
    const keys = transparencies.map((transparency, i) => ({
      value: i / 4,
      color: color.withTransparency(transparency).toJSON(),
    }));
    const gradient = GradientSymb.fromJSON({ mode: GradientMode.Spherical, keys });
    const texture = renderSystem.getGradientTexture(gradient, this.varnix);
    const textureMapping =
      texture &&
      new TextureMapping(
        texture,
        new TextureMapping.Params({ textureMat2x3: new TextureMapping.Trans2x3(0, 1, 0, 1, 0, 0) }),
      );
    const diffuse = { color: ColorDef.white, weight: 0 };
    const material = textureMapping && renderSystem.createRenderMaterial({ diffuse, textureMapping });
    // The line colour is fully clear, so the square has no visible outline. Without a texture
    // there is no material, and `drawGround` then draws nothing.
    return material && { lineColor: color.withTransparency(255), fillColor: ColorDef.white, material };
  }
}
