import type { ComponentPropsWithRef, CSSProperties } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import "./Skeleton.css";
import { VisuallyHidden } from "#ui/kit/frame/Text.tsx";

export interface MenuItemSkeletonProps extends ComponentPropsWithRef<"div"> {
  /**
   * Adds the second line, and also marks the whole item as large.
   */
  readonly hasSublabel?: boolean;
  readonly hasIcon?: boolean;
  /** A length of the style sheets. */
  readonly contentWidth?: string;
  /**
   * Replaces the translated loading text; an empty string counts as given, since only null or
   * undefined falls back.
   */
  readonly translatedStrings?: { readonly loading?: string };
}

/** Stands for a menu item whose texts are being loaded. */
export function MenuItemSkeleton({
  hasSublabel,
  hasIcon,
  contentWidth,
  translatedStrings,
  className,
  style,
  ...attributes
}: MenuItemSkeletonProps) {
  const { translate } = useTranslation();
  // Attributes come first, so callers can't replace the class or size mark, while their style can
  // override the width property.
  return (
    <div
      {...attributes}
      className={joinClasses("dxu-menu-item-skeleton", className)}
      data-dxu-size={hasSublabel ? "large" : undefined}
      style={{ "--dxu-menu-item-content-skeleton-max-width": contentWidth, ...style } as CSSProperties}
    >
      {hasIcon && <span className="dxu-icon dxu-skeleton" aria-hidden />}
      <span className="dxu-content">
        <span className="dxu-menu-label dxu-skeleton" aria-hidden />
        {hasSublabel && <span className="dxu-menu-description dxu-skeleton" aria-hidden />}
        <VisuallyHidden>{translatedStrings?.loading ?? translate("general.loading")}</VisuallyHidden>
      </span>
    </div>
  );
}
