import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { activeMarkup } from "./activeMarkup.ts";
import { Markup, type MarkupData } from "./Markup.ts";
import { type MarkupProps, markupProps } from "./markupProps.ts";
import { EditTextTool } from "./tools/EditTextTool.ts";
import { MarkupTool } from "./tools/MarkupTool.ts";
import { PlaceTextTool } from "./tools/PlaceTextTool.ts";
import { SelectTool } from "./tools/SelectTool.ts";
import { CircleTool, EllipseTool, LineTool, RectangleTool } from "./tools/shapeTools.ts";

/** The tools that draw, in the order of their buttons. */
export const markupTools = [SelectTool, LineTool, RectangleTool, CircleTool, EllipseTool, PlaceTextTool] as const;

let starting: Promise<void> | undefined;
/** The default tool of before; empty while nothing is marked up. */
let savedDefaultToolId = "";
let stopFollowingView = () => {};

/**
 * Lets people draw over a view, which stands still meanwhile:
 *
 *     await MarkupApp.start(viewport);
 *     // People draw.
 *     const { svg, image } = await MarkupApp.stop();
 */
export const MarkupApp = {
  /** Raised after markup has begun or ended. */
  onChanged: new QoEvent(),
  markupSelectToolId: SelectTool.toolId,
  props: markupProps as MarkupProps,

  get markup(): Markup | undefined {
    return activeMarkup.current;
  },

  /** Registers the tools of markup and loads their texts. */
  async initialize(): Promise<void> {
    for (const toolClass of [...markupTools, EditTextTool]) ToolServices.tools.register(toolClass, MarkupTool.texts);
    await ToolServices.localization.registerNamespace(MarkupTool.texts);
  },

  /** Begins markup, perhaps with an earlier drawing. While a view is marked up already, nothing changes. */
  start(view: ScreenViewport, markupData?: MarkupData): Promise<void> {
    if (MarkupApp.markup) return starting ?? Promise.resolve();
    starting ??= begin(view, markupData).finally(() => {
      starting = undefined;
    });
    return starting;
  },

  /** Ends markup and returns the result. The view is free again even when that can't be read. */
  async stop(): Promise<MarkupData> {
    await starting;
    try {
      // Ends the tool that still draws.
      if (MarkupApp.markup) await ToolServices.toolAdmin.startDefaultTool();
      return await MarkupApp.readMarkup();
    } finally {
      await end();
    }
  },

  createMarkup: (view: ScreenViewport, markupData?: MarkupData): Markup =>
    new Markup(view, MarkupApp.getActionName, markupData),

  /** Fixes the size of a viewport: as it is, or as large as fits with the proportions of an earlier drawing. */
  lockViewportSize({ vpDiv }: ScreenViewport, markupData?: MarkupData): void {
    let { clientWidth: width, clientHeight: height } = vpDiv;
    if (markupData) {
      const aspect = markupData.rect.height / markupData.rect.width;
      if (width * aspect > height) width = Math.floor(height / aspect);
      else height = Math.floor(width * aspect);
    }
    // In the middle of its place.
    Object.assign(vpDiv.style, { width: `${width}px`, height: `${height}px`, margin: "auto" });
  },

  /** Returns the drawing as the text of an SVG file, without what only helps to draw. */
  readMarkupSvg(): string | undefined {
    const { markup } = MarkupApp;
    if (!markup) return undefined;
    const { width, height } = markup.rect;
    const file = markup.svgContainer.cloneNode(false) as SVGSVGElement;
    file.setAttribute("width", `${width}`);
    file.setAttribute("height", `${height}`);
    file.removeAttribute("style");
    file.append(markup.svgMarkup.cloneNode(true));
    return new XMLSerializer().serializeToString(file);
  },

  /** Returns the drawing and, if `props.result` wants it, a picture of the view. */
  async readMarkup(): Promise<MarkupData> {
    const { markup } = MarkupApp;
    if (!markup) return { rect: { width: 0, height: 0 } };
    const image = markup.image ?? (markupProps.result.includesImage ? readPicture(markup.vp) : undefined);
    return { rect: markup.rect, svg: MarkupApp.readMarkupSvg(), image };
  },

  /** Returns a point of the viewport in the view box of the drawing. */
  convertVpToVb: (point: XAndY): DOMPoint => expectMarkup().convertVpToVb(point),
  getVpToScreenMtx: (): DOMMatrix => expectMarkup().getVpToScreenMtx(),
  screenToVbMtx: (): DOMMatrix => expectMarkup().screenToVbMtx(),

  /** Returns the name that people see of an action, such as "copy". */
  getActionName: (name: string): string =>
    ToolServices.localization.getLocalizedString(`${MarkupTool.texts}:actions.${name}`),
};

async function begin(view: ScreenViewport, markupData?: MarkupData): Promise<void> {
  await MarkupApp.initialize();
  if (view.isDisposed) return;
  const { toolAdmin } = ToolServices;
  MarkupApp.lockViewportSize(view, markupData);
  try {
    activeMarkup.current = MarkupApp.createMarkup(view, markupData);
  } catch (error) {
    ScreenViewport.setToParentSize(view.vpDiv);
    throw error;
  }
  toolAdmin.markupView = view;
  savedDefaultToolId = toolAdmin.defaultToolId;
  toolAdmin.defaultToolId = SelectTool.toolId;
  const removals = [
    AppServices.viewManager.onViewClose.addListener((closed) => {
      // Tools begin in the selected view, which becomes another one right after this event.
      if (closed === view) Promise.resolve().then(end).catch(UnexpectedErrors.handle);
    }),
    // The last frame is still that of the view before. What was drawn belongs to it.
    view.onChangeView.addListener(() => MarkupApp.markup?.holdPicture(readPicture(view))),
  ];
  stopFollowingView = () => {
    for (const remove of removals) remove();
  };
  await toolAdmin.startDefaultTool();
  MarkupApp.onChanged.raiseEvent();
}

async function end(): Promise<void> {
  const { markup } = MarkupApp;
  if (!markup) return;
  stopFollowingView();
  ScreenViewport.setToParentSize(markup.vp.vpDiv);
  markup.destroy();
  activeMarkup.current = undefined;
  try {
    if (!ToolServices.isRunning) return;
    const { toolAdmin } = ToolServices;
    toolAdmin.markupView = undefined;
    toolAdmin.defaultToolId = savedDefaultToolId;
    savedDefaultToolId = "";
    await toolAdmin.startDefaultTool();
  } finally {
    MarkupApp.onChanged.raiseEvent();
  }
}

/** Takes the picture of a view that people copy or save with their drawing, as large as the view is on the screen. */
function readPicture(viewport: ScreenViewport): string | undefined {
  const canvas = viewport.readImageToCanvas();
  return canvas.width > 0 && canvas.height > 0 ? canvas.toDataURL("image/png") : undefined;
}

function expectMarkup(): Markup {
  if (activeMarkup.current) return activeMarkup.current;
  throw new Error("No view is being marked up: call MarkupApp.start first");
}
