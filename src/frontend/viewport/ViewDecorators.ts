import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext, Decorator } from "#frontend/decorations/DecorateContext.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import type { ScreenViewport } from "./ScreenViewport.ts";

export type ToolTip = HTMLElement | string;

/** What views ask of something under the cursor. */
export interface ViewHit {
  /** The element or the decoration. */
  readonly sourceId: Id64String;
  readonly modelId?: Id64String;
  readonly isElementHit: boolean;
  readonly viewport: ScreenViewport;
}

/** Draws something in addition to the models in all views, and may answer for it when the cursor is over it. */
export interface ViewDecorator extends Decorator<DecorateContext<ScreenViewport>> {
  /** Whether a decoration is this decorator's. */
  testDecorationHit?(id: Id64String): boolean;
  /** Whether the decorator answers for an element in place of the views, as it has drawn it. */
  overrideElementHit?(hit: ViewHit): boolean;
  getDecorationToolTip?(hit: ViewHit): Promise<ToolTip>;
  /** Returns the points of a decoration that tools may snap to, in the world. */
  getDecorationGeometry?(hit: Pick<ViewHit, "sourceId" | "viewport">): GeometryProps[] | undefined;
  /**
   * Called when a button comes up again over a decoration, or a drag begins there. Resolves to 1 when the event needn't go to
   * the active tool any more, to 0 otherwise.
   */
  onDecorationButtonEvent?(hit: ViewHit, event: object): Promise<0 | 1>;
  /** The cursor over its decorations. */
  readonly decorationCursor?: string;
}

/** Adds to the tool tips of everything. */
export interface ToolTipProvider {
  /** Returns the tool tip to show in place of the one so far. */
  augmentToolTip(hit: ViewHit, toolTip: Promise<ToolTip>): Promise<ToolTip>;
}

/** What is drawn in all views, and what they say of what is under the cursor. */
export class ViewDecorators {
  readonly decorators: ViewDecorator[] = [];
  readonly toolTipProviders: ToolTipProvider[] = [];

  /** Adds a decorator to all views. Returns a function that removes it. */
  addDecorator(decorator: ViewDecorator): () => void {
    if (this.decorators.includes(decorator)) throw new Error("The decorator is there already");
    this.decorators.push(decorator);
    this.invalidateDecorationsAllViews();
    return () => this.dropDecorator(decorator);
  }

  /** Returns whether the decorator was there. */
  dropDecorator(decorator: ViewDecorator): boolean {
    const index = this.decorators.indexOf(decorator);
    if (index < 0) return false;
    this.invalidateCachedDecorationsAllViews(decorator);
    this.decorators.splice(index, 1);
    return true;
  }

  addToolTipProvider(provider: ToolTipProvider): () => void {
    this.toolTipProviders.push(provider);
    return () => this.dropToolTipProvider(provider);
  }

  dropToolTipProvider(provider: ToolTipProvider): boolean {
    const index = this.toolTipProviders.indexOf(provider);
    if (index < 0) return false;
    this.toolTipProviders.splice(index, 1);
    return true;
  }

  invalidateDecorationsAllViews(): void {}

  /** Forgets what views keep of a decorator, which then draws again. */
  invalidateCachedDecorationsAllViews(_decorator: ViewDecorator): void {}

  // What is under the cursor

  /** Returns what to say of it; an empty text for nothing. */
  getToolTip(hit: ViewHit): Promise<ToolTip> {
    const toolTip = hit.isElementHit ? this.overrideElementToolTip(hit) : this.getDecorationToolTip(hit);
    return this.toolTipProviders.reduce((promise, provider) => provider.augmentToolTip(hit, promise), toolTip);
  }

  async getDecorationToolTip(hit: ViewHit): Promise<ToolTip> {
    const owner = this.decorators.find(
      (decorator) => decorator.getDecorationToolTip && decorator.testDecorationHit?.(hit.sourceId),
    );
    return owner?.getDecorationToolTip?.(hit) ?? hit.viewport?.getToolTip(hit) ?? "";
  }

  async overrideElementToolTip(hit: ViewHit): Promise<ToolTip> {
    const owner = this.decorators.find(
      (decorator) => decorator.getDecorationToolTip && decorator.overrideElementHit?.(hit),
    );
    return owner?.getDecorationToolTip?.(hit) ?? describeElement(hit);
  }

  async onDecorationButtonEvent(hit: ViewHit, event: object): Promise<0 | 1> {
    const owner = this.decorators.find(
      (decorator) => decorator.onDecorationButtonEvent && decorator.testDecorationHit?.(hit.sourceId),
    );
    return owner?.onDecorationButtonEvent?.(hit, event) ?? 0;
  }

  async overrideElementButtonEvent(hit: ViewHit, event: object): Promise<0 | 1> {
    const owner = this.decorators.find(
      (decorator) => decorator.onDecorationButtonEvent && decorator.overrideElementHit?.(hit),
    );
    return owner?.onDecorationButtonEvent?.(hit, event) ?? 0;
  }
}

async function describeElement({ sourceId, viewport }: ViewHit): Promise<ToolTip> {
  const { varnix } = viewport;
  if (!varnix.isOpen) return "";
  try {
    const lines = await varnix.read.getToolTipMessage(varnix.getRpcProps(), sourceId);
    return makeHTMLElement("div", { innerHTML: AppServices.localization.getLocalizedKeys(lines.join("<br>")) });
  } catch (error) {
    // The element may have gone meanwhile.
    Logger.logWarning(FrontendLoggerCategory.Viewport, Logger.getExceptionMessage(error));
    return "";
  }
}
