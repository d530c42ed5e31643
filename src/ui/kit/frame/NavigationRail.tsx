/*
 * Draws a navigation bar that is either collapsed to icons or expanded with names. The provider
 * holds this one state, by itself or on behalf of an owner, and shares it through a context. The
 * bar passes it to the stylesheet, the items use it to decide on their tooltip, and the toggle
 * button reverses it, so all three have to stand inside the provider.
 */
import { type ComponentPropsWithRef, createContext, type ReactNode, useMemo } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import "./NavigationRail.css";
import { VisuallyHidden } from "./Text.tsx";

interface NavigationRailState {
  readonly expanded: boolean;
  readonly setExpanded: (expanded: boolean) => void;
}
const NavigationRailContext = createContext<NavigationRailState | undefined>(undefined);
NavigationRailContext.displayName = "NavigationRailProvider";

export interface NavigationRailProviderProps {
  readonly defaultExpanded?: boolean;
  /** Whether the rail shows its texts. Its owner then changes it in `setExpanded`. */
  readonly expanded?: boolean;
  readonly setExpanded?: (expanded: boolean) => void;
  readonly children?: ReactNode;
}

export function NavigationRailProvider({
  defaultExpanded = false,
  expanded,
  setExpanded,
  children,
}: NavigationRailProviderProps) {
  // Checked before the state is made: with a fixed `expanded` and nobody to tell, the toggle
  // button could change nothing.
  if (expanded !== undefined && !setExpanded)
    throw new Error("If you provide the `expanded` prop, you must also provide the `setExpanded` prop.");
  const [isExpanded, set] = useControlledState(defaultExpanded, expanded, setExpanded);
  // The same object is kept until the state changes, so that a new render of the provider alone
  // doesn't redraw the users of the context.
  const state = useMemo(() => ({ expanded: isExpanded, setExpanded: set }), [isExpanded, set]);
  return <NavigationRailContext value={state}>{children}</NavigationRailContext>;
}

const useNavigationRail = (): NavigationRailState => useSafeContext(NavigationRailContext);

/** The places of the product, as icons or with their names. */
export function NavigationRail({ className, ...attributes }: ComponentPropsWithRef<"nav">) {
  const { expanded } = useNavigationRail();
  // React writes a boolean data attribute as "true" or "false", so it is present in both states
  // and the stylesheet has to compare its value.
  return <nav {...attributes} className={joinClasses("✨NavigationRail", className)} data-_gm-expanded={expanded} />;
}

export interface NavigationRailItemProps extends ComponentPropsWithRef<"button"> {
  readonly icon: ReactNode;
  readonly label: string;
  readonly active?: boolean;
}

export function NavigationRailItem({ icon, label, active, className, ...attributes }: NavigationRailItemProps) {
  // The label is in the markup in both states. The tooltip is added only while the rail is
  // collapsed, and a `title` from the caller replaces it.
  return (
    <button
      type="button"
      title={useNavigationRail().expanded ? undefined : label}
      {...attributes}
      aria-current={active ? "page" : undefined}
      className={joinClasses("✨NavigationRailItem", className)}
    >
      {icon}
      <span className="✨NavigationRailItemLabel">{label}</span>
    </button>
  );
}

export interface NavigationRailToggleButtonProps extends ComponentPropsWithRef<"button"> {
  readonly label?: string;
}

export function NavigationRailToggleButton({
  label,
  onClick,
  className,
  ...attributes
}: NavigationRailToggleButtonProps) {
  const { translate } = useTranslation();
  const { expanded, setExpanded } = useNavigationRail();
  return (
    <button
      type="button"
      {...attributes}
      aria-pressed={expanded}
      className={joinClasses("✨NavigationRailToggleButton", className)}
      onClick={(event) => {
        // The caller's handler runs first. Its `preventDefault` doesn't keep the rail from
        // changing.
        onClick?.(event);
        setExpanded(!expanded);
      }}
    >
      <SvgChevronRight width={12} height={12} />
      <VisuallyHidden>{label ?? translate("general.expandNavigation")}</VisuallyHidden>
    </button>
  );
}
