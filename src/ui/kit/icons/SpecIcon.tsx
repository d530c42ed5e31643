import { type CSSProperties, createElement, type ReactNode } from "react";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import { Icon } from "./Icon.tsx";
import { getIconSpecValue, type IconSpec } from "./IconSpec.ts";
import { IconWebComponent } from "./IconWebComponent.ts";
import { SvgItem } from "./icons.tsx";
import { namedIcons } from "./namedIcons.ts";

export interface SpecIconProps {
  readonly iconSpec: IconSpec;
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** Draws what an icon spec names: an icon of our set, as in "icon-walk", the drawing at an address, or the element itself. */
export function SpecIcon({ iconSpec, className, style }: SpecIconProps) {
  const view = useOwnWindow();
  const value = getIconSpecValue(iconSpec);
  if (value === undefined || value === null || value === "") return null;
  return (
    <Icon className={className} style={style}>
      {typeof value === "string" ? drawText(value, view) : value}
    </Icon>
  );
}

function drawText(spec: string, view: Window & typeof globalThis): ReactNode {
  const address = /^(?:webSvg|svg):(.*)$/s.exec(spec)?.[1];
  if (address !== undefined) {
    IconWebComponent.register(view);
    // An element shows one drawing for good: another address needs another element.
    return createElement("svg-loader", { key: address, src: address });
  }
  const Named = namedIcons[spec.replace(/^icon-/, "")] ?? SvgItem;
  return <Named />;
}
