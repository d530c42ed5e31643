import { BaseMapLayerSettings, ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { memberName } from "#core/errors/memberName.ts";
import { describeFailure, hideSecrets, tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerSource, MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { MapLayerSources } from "#frontend/maps/imagery/MapLayerSources.ts";
import { WmsUtilities } from "#frontend/maps/imagery/ogc/WmsUtilities.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

/** Adds a layer to the map of the selected view. */
abstract class AttachMapLayerBaseTool extends Tool {
  /** Asks the service what it has, and says whether that can be shown. A base map takes the place of the present one. */
  protected async doAttach(source: MapLayerSource | undefined): Promise<void> {
    const { viewManager, mapLayerFormatRegistry } = AppServices;
    const viewport = viewManager.selectedView;
    if (!source || !viewport) return;
    const { name, baseMap, userName, password } = source;
    const { status, subLayers } = await mapLayerFormatRegistry.validateSource({ source });
    if (status !== MapLayerSourceStatus.Valid) {
      const reason = memberName(MapLayerSourceStatus, status);
      tellError(translate("messages.mapLayerRefused", { name: hideSecrets(name), reason }));
      return;
    }
    if (viewport.isDisposed) return;
    const { displayStyle } = viewport;
    if (baseMap) displayStyle.backgroundMapBase = BaseMapLayerSettings.fromJSON(source.toJSON());
    else {
      const settings = ImageMapLayerSettings.fromJSON({ ...source.toJSON(), subLayers });
      settings.setCredentials(userName, password);
      displayStyle.attachMapLayer({ settings, mapLayerIndex: { index: -1, isOverlay: false } });
    }
    viewport.invalidateRenderPlan();
    tell(translate("messages.mapLayerAttached", { name: hideSecrets(name) }));
  }

  /** Attaches what is found later, and says what goes wrong. */
  protected attachLater(source: Promise<MapLayerSource | undefined>): void {
    source.then((found) => this.doAttach(found)).catch((error) => tellError(describeFailure(error)));
  }
}

/** Adds a service of one format: its address, then a name, a user name and a password if need be. */
abstract class AttachMapLayerByURLBaseTool extends AttachMapLayerBaseTool {
  static override readonly minArgs = 1;
  static override readonly maxArgs = 4;
  static override readonly takesSecrets = true;
  protected abstract readonly formatId: string;

  protected getServiceUrl(url: string): string {
    return url;
  }

  override async run(address: string, name?: string, userName?: string, password?: string): Promise<boolean> {
    const url = this.getServiceUrl(address);
    const { formatId } = this;
    this.attachLater(
      Promise.resolve(MapLayerSource.fromJSON({ url, name: name ?? url, formatId, userName, password })),
    );
    return true;
  }
}

export class AttachWmsMapLayerByUrlTool extends AttachMapLayerByURLBaseTool {
  static override readonly toolId: string = "AttachWmsMapLayerTool";
  protected readonly formatId: string = "WMS";

  protected override getServiceUrl(url: string): string {
    return WmsUtilities.getBaseUrl(url);
  }
}

export class AttachWmtsMapLayerByUrlTool extends AttachWmsMapLayerByUrlTool {
  static override readonly toolId = "AttachWmtsMapLayerTool";
  protected override readonly formatId = "WMTS";
}

export class AttachArcGISMapLayerByUrlTool extends AttachMapLayerByURLBaseTool {
  static override readonly toolId = "AttachArcGISMapLayerTool";
  protected override readonly formatId = "ArcGIS";
}

/** Adds a service that the app knows by name, as a layer or as the base of the map. */
export class AttachMapLayerTool extends AttachMapLayerBaseTool {
  static override readonly toolId = "AttachMapLayerTool";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(name: string): Promise<boolean> {
    if (!AppServices.viewManager.selectedView) return false;
    this.attachLater(this.find(name));
    return true;
  }

  private async find(name: string): Promise<MapLayerSource | undefined> {
    const sources = await MapLayerSources.create();
    const source = sources.findByName(name) ?? sources.findByName(name, true);
    if (!source) tellError(translate("messages.mapLayerUnknown", { name }));
    return source;
  }
}
