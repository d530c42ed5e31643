import type { MapWheelEvent } from "maplibre-gl";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import type { InitialView } from "#features/provisioning/geo/camera.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import type { ThemeRequest } from "#ui/kit/theme/ThemeContext.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { BoundaryButton, BoundaryTools } from "./controls/BoundaryTools.tsx";
import { FindPlace } from "./controls/FindPlace.tsx";
import { LayerInputsBox } from "./controls/LayerInputsBox.tsx";
import { MyLocationControl } from "./controls/MyLocationControl.tsx";
import { OfflineIndicator } from "./controls/OfflineIndicator.tsx";
import { ZoomControl } from "./controls/ZoomControl.tsx";
import { BoundaryDrawing } from "./drawing/BoundaryDrawing.ts";
import type { DrawingState } from "./drawing/LineDrawingTool.ts";
import { followTheme } from "./followTheme.ts";
import { readMapColors } from "./layers/readMapColors.ts";
import type { CustomMapEvents } from "./model/CustomMapEvents.ts";
import type { LayerProvider } from "./model/LayerProvider.ts";
import type { RequestTransformer } from "./model/RequestTransformer.ts";
import { PinList } from "./pins/PinList.tsx";
import { PinPopup } from "./popups/PinPopup.tsx";
import { PinTooltip } from "./popups/PinTooltip.tsx";
import { SiteMap, type SiteMapProps } from "./SiteMap.ts";
import { SiteMapContext, useMapSelector, useSiteMap } from "./SiteMapContext.ts";
import { useSiteMapTranslation } from "./siteMapTexts.ts";
import { siteMapLogCategory } from "./store/siteMapLogCategory.ts";
import { WeatherControls, type WeatherSubLayer } from "./weather/WeatherControls.tsx";
import type { WeatherUnitSystem } from "./weather/weatherUnits.ts";
import "./GeoIndexingServiceMap.css";

/** How far a turn of the wheel zooms when all are the same. */
const wheelStep = 0.5;

const debugLevels = {
  none: LogLevel.None,
  error: LogLevel.Error,
  warn: LogLevel.Warning,
  info: LogLevel.Info,
} as const;
export type DebugLevel = keyof typeof debugLevels;

/** What a screen may want of its map. Events are the calls of `CustomMapEvents`. */
export interface SiteMapCommands extends CustomMapEvents {
  /** The map service is asked for the layers unless some are given. */
  readonly layerProviders?: readonly LayerProvider[];
  /** What the map shows first. The project's boundary unless given. */
  readonly initialCameraView?: InitialView;
  /** Opens the card of the pin with the first of these ids whenever another list is given. An empty one closes it. */
  readonly OpenPopups?: readonly string[];
  /** Brings a pin into the middle whenever another record is given. */
  readonly CenterSymbol?: { readonly symbolId: string };
  /** Whether pins have neither cards nor tool tips: their events say what people do. */
  readonly isPinTooltipDisabled?: boolean;
  /** Whether the map shows all pins as soon as they are there. */
  readonly fitCameraOnSymbols?: boolean;
  /** Whether each turn of the wheel zooms by the same step. */
  readonly isStaticZoomingOn?: boolean;
  /** The IANA name of the time zone in which times are shown. That of this computer unless given. */
  readonly timeZone?: string;
  /** The kind of weather that people see first, also when this changes. The radar unless given. */
  readonly settingsContext?: WeatherSubLayer;
  /** "light", "dark", or "inherit", which is that around the map unless given. */
  readonly theme?: ThemeRequest;
  /** Says how files for the map are asked for, such as tiles and pictures of an app's own server with a token. */
  readonly transformRequest?: RequestTransformer;
  /** The least that is logged of maps. That of the page unless given. */
  readonly debug?: DebugLevel;
  /** Pixels that the controls keep away from the edges of the map. */
  readonly controlsInset?: Readonly<Partial<Record<"top" | "bottom" | "left" | "right", number>>>;
}

export interface GeoIndexingServiceMapProps
  extends Omit<SiteMapProps, "isOnline" | "getEvents" | "transformRequest">,
    SiteMapCommands {
  readonly isOnline: boolean;
  /** Whether people may change the boundary. */
  readonly canEdit: boolean;
  /** Whether the map may ask where the person is. */
  readonly canLocate: boolean;
  /** Whether people come to draw the boundary. */
  readonly startsDrawing?: boolean;
  /** "metric" unless given. */
  readonly unitSystem?: WeatherUnitSystem;
  readonly className?: string;
}

/**
 * The map of a project's site: its boundary, pins, photos and areas. For another project it starts again, so nothing of the
 * former one can appear.
 */
export function GeoIndexingServiceMap(props: GeoIndexingServiceMapProps) {
  const { userId, daxelId, layerProviders: given } = props;
  const layerProviders = given?.length ? given : undefined;
  return <ProjectMap key={`${userId} ${daxelId}`} {...props} layerProviders={layerProviders} />;
}

function ProjectMap(props: GeoIndexingServiceMapProps) {
  const { isOnline, className } = props;
  const { translate } = useSiteMapTranslation();
  const canvas = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  latest.current = props;
  const [siteMap, setSiteMap] = useState<SiteMap>();
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    if (!canvas.current) return;
    const { signal, abort } = createAbort();
    const isOnline = () => latest.current.isOnline;
    const getEvents = () => latest.current;
    const transformRequest: RequestTransformer = (...request) => latest.current.transformRequest?.(...request);
    SiteMap.create(canvas.current, { ...latest.current, isOnline, getEvents, transformRequest }, signal).then(
      (created) => {
        setSiteMap(created);
        void created.loadLayers(latest.current.layerProviders);
      },
      (error: unknown) => {
        if (!signal.aborted) setFailure(CorvaneError.getErrorMessage(error));
      },
    );
    return abort;
  }, []);
  useEffect(() => {
    siteMap?.map.control.getCanvas().setAttribute("aria-label", translate("common.map"));
  }, [siteMap, translate]);
  useTheme(siteMap);
  useReconnection(siteMap, isOnline, props.layerProviders);
  useCommands(siteMap, props);
  useStaticZooming(siteMap, props.isStaticZoomingOn);
  useDebugLevel(props.debug);
  const { top = 0, bottom = 0, left = 0, right = 0 } = props.controlsInset ?? {};
  const inset = { "--mapls-inset": `${top}px ${right}px ${bottom}px ${left}px` };
  return (
    <ThemeProvider
      as="section"
      theme={props.theme}
      className={joinClasses("mapls-map-wrapper", className)}
      style={inset as React.CSSProperties}
      aria-label={translate("title")}
    >
      <div ref={canvas} className="mapls-canvas" data-ready={siteMap !== undefined || undefined} />
      {siteMap && (
        <SiteMapContext value={siteMap}>
          <Controls {...props} />
        </SiteMapContext>
      )}
      {!siteMap && failure === undefined && (
        <ProgressRadial className="mapls-loading" aria-label={translate("common.loading")} />
      )}
      {failure !== undefined && (
        <Alert type="negative" className="mapls-failure">
          {translate("failed", { reason: failure })}
        </Alert>
      )}
    </ThemeProvider>
  );
}

/** What people were drawing when they went to another screen, by user and project. */
const unsavedDrawings = new Map<string, DrawingState>();

/** What lies over the map, in its corners. */
function Controls({
  userId,
  daxelId,
  isOnline,
  canEdit,
  canLocate,
  startsDrawing = false,
  layerProviders,
  onPopupClick,
  unitSystem = "metric",
  timeZone,
  settingsContext,
}: GeoIndexingServiceMapProps) {
  const siteMap = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const failure = useMapSelector((state) => state.failure);
  const isBoundaryKnown = useMapSelector(({ boundary }) => boundary.isInitialized);
  const [drawing, setDrawing] = useState<BoundaryDrawing>();
  const drawingKey = `${userId} ${daxelId}`;
  const draw = () => {
    const { map, store, pins } = siteMap;
    pins.close();
    const getCornerLabel = (number: number) => translate("boundary.corner", { number });
    const colors = readMapColors(map.control.getContainer());
    const { data: boundary } = store.getState().boundary;
    const kept = unsavedDrawings.get(drawingKey);
    unsavedDrawings.delete(drawingKey);
    setDrawing(new BoundaryDrawing({ map, store, colors, boundary, kept, getCornerLabel }));
    // The button that had the focus goes.
    map.control.getCanvas().focus();
  };
  const isDrawingWanted = useRef(startsDrawing || unsavedDrawings.has(drawingKey));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is begun once
  useEffect(() => {
    if (!isDrawingWanted.current || !canEdit || !isBoundaryKnown) return;
    isDrawingWanted.current = false;
    draw();
  }, [canEdit, isBoundaryKnown]);
  const latestDrawing = useRef(drawing);
  latestDrawing.current = drawing;
  useEffect(
    () => () => {
      const unsaved = latestDrawing.current?.unsaved;
      if (unsaved) unsavedDrawings.set(drawingKey, unsaved);
    },
    [drawingKey],
  );
  const endDrawing = () => {
    drawing?.dispose();
    setDrawing(undefined);
    siteMap.map.control.getCanvas().focus();
  };
  return (
    <>
      <PinList />
      <PinPopup onPopupClick={onPopupClick} />
      <PinTooltip />
      <div className="mapls-controls">
        <div className="mapls-top-left">
          {drawing && <BoundaryTools drawing={drawing} onEnd={endDrawing} />}
          {/* The mark of the place that people have found stays while they draw around it. */}
          <div className="mapls-float mapls-bar" hidden={drawing !== undefined}>
            <FindPlace />
            {canEdit && <BoundaryButton onClick={draw} />}
          </div>
          {failure !== undefined && (
            <Alert type="negative">
              {translate("layersFailed", { reason: failure })}{" "}
              <Button styleType="borderless" size="small" onClick={() => siteMap.loadLayers(layerProviders)}>
                {translate("retry")}
              </Button>
            </Alert>
          )}
        </div>
        <div className="mapls-top-right">
          <LayerInputsBox />
        </div>
        <div className="mapls-bottom-left">
          <WeatherControls unitSystem={unitSystem} timeZone={timeZone} settingsContext={settingsContext} />
          <OfflineIndicator isOnline={isOnline} />
        </div>
        <div className="mapls-bottom-right">
          {canLocate && <MyLocationControl />}
          <ZoomControl map={siteMap.map} />
        </div>
      </div>
    </>
  );
}

/** Does what the owner of the map asks for, as soon as the pins are there. */
function useCommands(
  siteMap: SiteMap | undefined,
  { layerProviders, OpenPopups, CenterSymbol, isPinTooltipDisabled = false, fitCameraOnSymbols }: SiteMapCommands,
): void {
  const [areLayersLoaded, setLoaded] = useState(false);
  useEffect(
    () =>
      siteMap?.store.subscribe(({ layers }) =>
        setLoaded(layers.length > 0 && layers.every(({ isLoaded }) => isLoaded)),
      ),
    [siteMap],
  );
  const shownProviders = useRef(layerProviders);
  useEffect(() => {
    if (!siteMap || shownProviders.current === layerProviders) return;
    shownProviders.current = layerProviders;
    void siteMap.loadLayers(layerProviders);
  }, [siteMap, layerProviders]);
  useEffect(() => {
    if (siteMap && areLayersLoaded && fitCameraOnSymbols) siteMap.pins.showAll();
  }, [siteMap, areLayersLoaded, fitCameraOnSymbols]);
  // What was done isn't done again when layers have changed: people may have gone on.
  const done = useRef<{ OpenPopups?: readonly string[]; CenterSymbol?: object }>({});
  useEffect(() => {
    siteMap?.store.setState({ arePinTooltipsDisabled: isPinTooltipDisabled, tooltip: undefined });
    if (!siteMap || !areLayersLoaded) return;
    if (isPinTooltipDisabled || OpenPopups?.length === 0) {
      siteMap.pins.close();
      done.current.OpenPopups = undefined;
    } else if (OpenPopups && OpenPopups !== done.current.OpenPopups && siteMap.pins.openById(OpenPopups[0]))
      done.current.OpenPopups = OpenPopups;
  }, [siteMap, areLayersLoaded, OpenPopups, isPinTooltipDisabled]);
  useEffect(() => {
    if (!siteMap || !areLayersLoaded || !CenterSymbol || CenterSymbol === done.current.CenterSymbol) return;
    if (siteMap.pins.center(CenterSymbol.symbolId)) done.current.CenterSymbol = CenterSymbol;
  }, [siteMap, areLayersLoaded, CenterSymbol]);
}

/** Zooms in steps about the pointer, in place of the map's own way. */
function useStaticZooming(siteMap: SiteMap | undefined, isOn = false): void {
  useEffect(() => {
    if (!siteMap || !isOn) return;
    const { control } = siteMap.map;
    const zoom = ({ originalEvent }: MapWheelEvent) => {
      originalEvent.preventDefault();
      const { deltaY, offsetX, offsetY } = originalEvent;
      const around = control.unproject([offsetX, offsetY]);
      control.easeTo({ zoom: control.getZoom() - Math.sign(deltaY) * wheelStep, around, duration: 0 });
    };
    control.scrollZoom.disable();
    control.on("wheel", zoom);
    return () => {
      control.off("wheel", zoom);
      control.scrollZoom.enable();
    };
  }, [siteMap, isOn]);
}

/** Logs more or less of maps while this one is there. */
function useDebugLevel(level: DebugLevel | undefined): void {
  useLayoutEffect(() => {
    if (level !== undefined) return Logger.overrideLevel(siteMapLogCategory, debugLevels[level]);
  }, [level]);
}

/** The map's own colours follow the theme around it. */
function useTheme(siteMap: SiteMap | undefined): void {
  useEffect(() => {
    return siteMap && followTheme(siteMap.map.control.getContainer(), () => siteMap.updateColors());
  }, [siteMap]);
}

/** Sends what waits, and reloads the layers, once the network is back. */
function useReconnection(
  siteMap: SiteMap | undefined,
  isOnline: boolean,
  providers: readonly LayerProvider[] | undefined,
): void {
  const latest = useRef(providers);
  latest.current = providers;
  const wasOnline = useRef(isOnline);
  useEffect(() => {
    if (!siteMap) return;
    if (isOnline) void siteMap.boundary.saveWaiting();
    if (isOnline && !wasOnline.current) void siteMap.loadLayers(latest.current);
    wasOnline.current = isOnline;
  }, [siteMap, isOnline]);
}

function createAbort(): { readonly signal: AbortSignal; readonly abort: () => void } {
  const controller = new AbortController();
  return { signal: controller.signal, abort: () => controller.abort() };
}
