import type { CSSProperties, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgChevronRight } from "#ui/kit/icons/icons.tsx";

export interface PropertyLabelRendererProps {
  readonly children?: ReactNode;
  /** Puts a colon behind the label. */
  readonly renderColon?: boolean;
  /** The label itself when absent, as far as it is a text. */
  readonly tooltip?: string;
}

export function PropertyLabelRenderer({ children, renderColon, tooltip }: PropertyLabelRendererProps) {
  return (
    <span
      className={joinClasses(
        "components-property-label-renderer",
        renderColon && "components-property-label-renderer-colon",
      )}
      title={tooltip ?? (typeof children === "string" ? children : undefined)}
    >
      {children}
    </span>
  );
}

/** Moves a label in by `offset` pixels; its end stays where it is. */
function getLabelStyle(offset = 0): CSSProperties | undefined {
  // Elements without a style of their own share theirs, which draws them sooner.
  return offset === 0 ? undefined : { paddingInlineStart: offset, width: `calc(100% - ${offset}px)` };
}

export interface PrimitivePropertyLabelRendererProps extends PropertyLabelRendererProps {
  /** In pixels. */
  readonly offset?: number;
  readonly className?: string;
}

export function PrimitivePropertyLabelRenderer({ offset, className, ...label }: PrimitivePropertyLabelRendererProps) {
  return (
    <span
      className={joinClasses("components-primitive-property-label-renderer", className)}
      style={getLabelStyle(offset)}
    >
      {PropertyLabelRenderer(label)}
    </span>
  );
}

export interface NonPrimitivePropertyLabelRendererProps extends Omit<PrimitivePropertyLabelRendererProps, "tooltip"> {
  readonly isExpanded: boolean;
  readonly onExpand: () => void;
  readonly onCollapse: () => void;
  /** -1 where the keys of a row around do the same. */
  readonly tabIndex?: number;
}

/** The label of an array or a struct, which opens and closes it. */
export function NonPrimitivePropertyLabelRenderer({
  isExpanded,
  onExpand,
  onCollapse,
  tabIndex,
  offset,
  renderColon,
  className,
  children,
}: NonPrimitivePropertyLabelRendererProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it makes the button in it larger
    <div
      role="presentation"
      className={joinClasses("components-nonprimitive-property-label-renderer", className)}
      style={getLabelStyle(offset)}
      onClick={isExpanded ? onCollapse : onExpand}
    >
      <button type="button" tabIndex={tabIndex} aria-expanded={isExpanded}>
        <SvgChevronRight className={joinClasses("components-chevron", isExpanded && "components-expanded")} />
        <PropertyLabelRenderer renderColon={renderColon}>{children}</PropertyLabelRenderer>
      </button>
    </div>
  );
}
