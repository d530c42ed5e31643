import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ToolAssistance, ToolAssistanceImage } from "#frontend/services/ToolAssistance.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { MapFeatureInfo, MapLayerInfoFromTileTree } from "#frontend/view/mapServices.ts";
import { describeFeatures } from "./describeFeatures.ts";
import { MapFeatureInfoDecorator } from "./MapFeatureInfoDecorator.ts";

export interface MapFeatureInfoToolData {
  readonly hit: HitDetail;
  /** Absent where no layer can tell anything. */
  readonly mapInfo?: MapFeatureInfo;
}

const { translate } = mapLayersTexts;

/** Tells what map layers know of the place that people click, and shows the features there. */
export class MapFeatureInfoTool extends PrimitiveTool {
  static override toolId = "MapFeatureInfoTool";
  static override iconSpec = "icon-map";
  /** Raised with each click on something, when the answers are there. */
  static readonly onInfoReady = new QoEvent<(data: MapFeatureInfoToolData) => void>();

  readonly decorator = new MapFeatureInfoDecorator();
  /** The layers that were hit last. */
  activeMapLayers: readonly MapLayerInfoFromTileTree[] = [];
  /** Keyed by the source of hits. */
  private readonly layerInfos = new Map<string, readonly MapLayerInfoFromTileTree[]>();
  /** The number of the last click: the answer to an earlier one may come later. */
  private lastClick = 0;

  get onInfoReady(): QoEvent<(data: MapFeatureInfoToolData) => void> {
    return MapFeatureInfoTool.onInfoReady;
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.initLocateElements(true, false, "default");
    this.showPrompt();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onCleanup(): Promise<void> {
    this.lastClick++;
    this.decorator.clear();
  }

  showPrompt(): void {
    const { iconSpec } = MapFeatureInfoTool;
    const instructions = [
      ToolAssistance.createInstruction(
        ToolAssistanceImage.LeftClick,
        translate("tools.MapFeatureInfoTool.Prompts.clickToIdentify"),
      ),
      ToolAssistance.createInstruction(
        ToolAssistanceImage.RightClick,
        translate("tools.MapFeatureInfoTool.Prompts.clickToClear"),
      ),
    ];
    const main = ToolAssistance.createInstruction(iconSpec, translate("tools.MapFeatureInfoTool.Prompts.EnterPoint"));
    ToolServices.notifications.setToolAssistance(
      ToolAssistance.createInstructions(main, [ToolAssistance.createSection(instructions)]),
    );
  }

  /** Maps reach farther than the project. */
  override isValidLocation({ viewport }: QoButtonEvent): boolean {
    return viewport !== undefined;
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const hit = await this.locate(event);
    if (!hit) return EventHandled.No;
    const click = ++this.lastClick;
    const layers = this.getMapLayerInfoFromHit(hit);
    const mapInfo = layers.length > 0 ? await this.askLayers(hit, layers) : undefined;
    // Meanwhile people may have clicked elsewhere, or ended the tool.
    if (click !== this.lastClick) return EventHandled.Yes;
    if (mapInfo) {
      this.decorator.setData({ hit, mapInfo });
      const text = describeFeatures(mapInfo);
      if (text) ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text));
    } else this.decorator.clear();
    this.onInfoReady.raiseEvent({ hit, ...(mapInfo && { mapInfo }) });
    return EventHandled.Yes;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    this.lastClick++;
    this.decorator.clear();
    return EventHandled.Yes;
  }

  /** Finds what was clicked. On a map, that is a layer that can tell something: its lines are thin, and easy to miss. */
  private async locate({ point, viewport, inputSource }: QoButtonEvent): Promise<HitDetail | undefined> {
    const find = (isNew: boolean) =>
      ToolServices.locateManager.doLocate(new LocateResponse(), isNew, point, viewport, inputSource);
    const first = await find(true);
    let hit = first;
    while (hit?.isMapHit && this.getMapLayerInfoFromHit(hit).length === 0) hit = await find(false);
    return hit ?? first;
  }

  /** Returns the layers under a hit that can tell what lies there. */
  getMapLayerInfoFromHit(hit: HitDetail): readonly MapLayerInfoFromTileTree[] {
    const known = this.layerInfos.get(hit.sourceId);
    if (known) return known;
    const infos = (this.targetView?.view.mapLayerFromHit(hit) ?? []).filter(
      ({ settings, provider }) =>
        settings instanceof ImageMapLayerSettings &&
        provider !== undefined &&
        "supportsMapFeatureInfo" in provider &&
        provider.supportsMapFeatureInfo === true,
    );
    // A layer that is still loading may have an answer the next time.
    if (infos.length > 0) this.layerInfos.set(hit.sourceId, infos);
    return infos;
  }

  private async askLayers(
    hit: HitDetail,
    layers: readonly MapLayerInfoFromTileTree[],
  ): Promise<MapFeatureInfo | undefined> {
    this.activeMapLayers = layers;
    const { viewport } = hit;
    const aperture = viewport.pixelsFromInches(ToolServices.locateManager.apertureInches) / 2 + 1.5;
    const { viewManager } = AppServices;
    viewManager.setViewCursor("wait");
    try {
      return await viewport.getMapFeatureInfo(hit, { tolerance: Math.floor(aperture + 0.5) });
    } catch (error) {
      Logger.logWarning("frontend.maps", `What is at a place on the map can't be found out: ${error}`);
      return undefined;
    } finally {
      viewManager.setViewCursor();
    }
  }

  override decorate(context: DecorateContext): void {
    this.decorator.decorate(context);
  }

  override decorateSuspended(context: DecorateContext): void {
    this.decorator.decorate(context);
  }
}
