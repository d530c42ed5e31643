import { type ComponentPropsWithRef, type ReactNode, type Ref, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { NavigationAidHost } from "./NavigationAidHost.tsx";
import { ToolbarComposer } from "./ToolbarComposer.tsx";
import { useCornerOfActiveView } from "./useCornerOfActiveView.ts";
import { useProximityOpacity } from "./useProximityOpacity.ts";
import { useUiVisibility } from "./useUiVisibility.ts";
import "./ToolbarAreas.css";

const { Horizontal, Vertical } = ToolbarOrientation;
const noItems: readonly ToolbarItem[] = [];

interface AreaProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  readonly horizontalToolbar?: ReactNode;
  readonly verticalToolbar?: ReactNode;
}

export interface ToolWidgetComposerProps extends AreaProps {
  /** What stands in the corner between the two toolbars, such as the button of the application's menu. */
  readonly cornerItem?: ReactNode;
  /** What stands below the horizontal toolbar. */
  readonly note?: ReactNode;
}

/** The tools at the top left of the view. */
export function ToolWidgetComposer({ cornerItem, className, ...area }: ToolWidgetComposerProps) {
  return <Area {...area} corner={cornerItem} className={joinClasses("uifw-tools-area", className)} />;
}

export interface NavigationWidgetComposerProps extends AreaProps {
  /** What shows how the view is turned; what fits the view unless given. */
  readonly navigationAidHost?: ReactNode;
  readonly hideNavigationAid?: boolean;
}

/** What moves the view, at its top right. */
export function NavigationWidgetComposer({
  navigationAidHost = <NavigationAidHost />,
  hideNavigationAid,
  className,
  ...area
}: NavigationWidgetComposerProps) {
  const aid = !hideNavigationAid && navigationAidHost;
  const cornerRef = useCornerOfActiveView();
  return (
    <Area {...area} corner={aid} cornerRef={cornerRef} className={joinClasses("uifw-navigation-area", className)} />
  );
}

/** Two toolbars along the edges, and what stands in the corner. While the user interface hides, they are out of sight. */
function Area({
  corner,
  cornerRef,
  horizontalToolbar,
  verticalToolbar,
  note,
  className,
  ref,
  ...attributes
}: AreaProps & {
  readonly corner: ReactNode;
  readonly cornerRef?: Ref<HTMLDivElement>;
  readonly note?: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  useProximityOpacity(element);
  const isVisible = useUiVisibility();
  return (
    <div
      {...attributes}
      ref={useRefs(element, ref)}
      className={joinClasses("uifw-toolbars-area", className)}
      data-hidden={!isVisible || undefined}
      onPointerEnter={UiShowHideManager.handleWidgetMouseEnter}
    >
      {corner && (
        <div ref={cornerRef} className="uifw-corner">
          {corner}
        </div>
      )}
      <div className="uifw-horizontal">{horizontalToolbar}</div>
      <div className="uifw-vertical">{verticalToolbar}</div>
      {note && <div className="uifw-note">{note}</div>}
    </div>
  );
}

export interface ContentToolWidgetComposerProps {
  readonly cornerButton?: ReactNode;
  /** The screen's own items. Those of providers join them. */
  readonly horizontalItems?: readonly ToolbarItem[];
  readonly verticalItems?: readonly ToolbarItem[];
  /** What stands below the horizontal toolbar. */
  readonly note?: ReactNode;
}

/** The tools that work on what the view shows. */
export function ContentToolWidgetComposer({
  cornerButton,
  horizontalItems = noItems,
  verticalItems = noItems,
  note,
}: ContentToolWidgetComposerProps) {
  const usage = ToolbarUsage.ContentManipulation;
  return (
    <ToolWidgetComposer
      cornerItem={cornerButton}
      note={note}
      horizontalToolbar={<ToolbarComposer items={horizontalItems} usage={usage} orientation={Horizontal} />}
      verticalToolbar={<ToolbarComposer items={verticalItems} usage={usage} orientation={Vertical} />}
    />
  );
}

export interface ViewToolWidgetComposerProps {
  readonly navigationAid?: ReactNode;
  readonly hideNavigationAid?: boolean;
  readonly horizontalItems?: readonly ToolbarItem[];
  readonly verticalItems?: readonly ToolbarItem[];
}

/** The tools that turn and move the view. */
export function ViewToolWidgetComposer({
  navigationAid,
  hideNavigationAid,
  horizontalItems = noItems,
  verticalItems = noItems,
}: ViewToolWidgetComposerProps) {
  const usage = ToolbarUsage.ViewNavigation;
  return (
    <NavigationWidgetComposer
      navigationAidHost={navigationAid}
      hideNavigationAid={hideNavigationAid}
      horizontalToolbar={<ToolbarComposer items={horizontalItems} usage={usage} orientation={Horizontal} />}
      verticalToolbar={<ToolbarComposer items={verticalItems} usage={usage} orientation={Vertical} />}
    />
  );
}
