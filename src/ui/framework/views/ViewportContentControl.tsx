import { type ReactNode, useCallback, useEffect, useState } from "react";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ContentControl } from "#ui/stage/content/ContentControl.ts";
import { ContentWrapper } from "#ui/stage/content/ContentLayout.tsx";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import type { ConfigurableCreateInfo } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { findNavigationAidId } from "./navigationAidControls.tsx";
import { VarnixConnectedViewport } from "./VarnixConnectedViewport.tsx";
import { ViewOverlayHost, type ViewOverlayHostProps } from "./ViewOverlayHost.tsx";

/** A content that consists of a viewport. */
export class ViewportContentControl extends ContentControl {
  private shown: ScreenViewport | undefined;
  private readonly ready = Promise.withResolvers<void>();

  /** Absent until the content has created it. */
  override get viewport(): ScreenViewport | undefined {
    return this.shown;
  }

  override set viewport(viewport: ScreenViewport | undefined) {
    this.shown = viewport;
  }

  override get isReady(): Promise<void> {
    return this.ready.promise;
  }

  /** The screen waits for this. */
  setIsReady(): void {
    this.ready.resolve();
  }

  /** What turns or moves the view that is shown. */
  override get navigationAidControl(): string | undefined {
    return this.shown && findNavigationAidId(this.shown.view);
  }
}

/** What a content entry hands to a `VarnixViewportControl` as its application data. */
export interface VarnixViewportControlOptions extends Omit<ViewOverlayHostProps, "viewport"> {
  /** The default view of the active model unless given. */
  readonly viewState?: ViewState;
  /** Leaves away what would lie over the view. */
  readonly disableDefaultViewOverlay?: boolean;
}

/** The usual viewport of a screen. Contents name it by its id. */
export class VarnixViewportControl extends ViewportContentControl {
  static readonly id = "UiFramework.VarnixViewportControl";

  constructor(info: ConfigurableCreateInfo, options: VarnixViewportControlOptions = {}) {
    super(info, options);
    this.reactNode = <ViewportContent key={info.uniqueId} control={this} options={options} />;
  }
}

interface ViewportContentProps {
  readonly control: ViewportContentControl;
  readonly options: VarnixViewportControlOptions;
}

function ViewportContent({ control, options }: ViewportContentProps): ReactNode {
  const { viewState, disableDefaultViewOverlay, ...overlay } = options;
  const hasView = useFrameworkState(({ sessionState }) => (viewState ?? sessionState.defaultViewState) !== undefined);
  const [viewport, setViewport] = useState<ScreenViewport | null>(null);
  const keepViewport = useCallback(
    (created: ScreenViewport | null) => {
      control.viewport = created ?? undefined;
      setViewport(created);
      if (created) control.setIsReady();
    },
    [control],
  );
  // A screen without a view needn't wait for one.
  useEffect(() => {
    if (!hasView) control.setIsReady();
  }, [hasView, control]);
  return (
    <>
      <VarnixConnectedViewport viewState={viewState} viewportRef={keepViewport} />
      {viewport && !disableDefaultViewOverlay && <ViewOverlayHost {...overlay} viewport={viewport} />}
    </>
  );
}

/** A viewport outside of the screen's contents, such as one in a dialog. */
export class FloatingViewportContentControl extends ViewportContentControl {
  constructor(uniqueId: string, name: string, node: ReactNode) {
    super({ classId: name, uniqueId, id: name }, undefined);
    super.reactNode = node;
    this.setIsReady();
  }

  override get reactNode(): ReactNode {
    return super.reactNode;
  }

  /** Another node makes its viewport the active one. */
  override set reactNode(node: ReactNode) {
    super.reactNode = node;
    if (this.viewport) getActiveFrontstageDef()?.setActiveViewFromViewport(this.viewport);
  }
}

/** What a dialog has in it that shows a viewport. */
export function FloatingViewportContentWrapper({ children }: { readonly children?: ReactNode }) {
  const style = { height: "100%", position: "relative" } as const;
  return (
    <div style={style}>
      <ContentWrapper content={children} style={style} />
    </div>
  );
}
