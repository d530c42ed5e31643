import type { ComponentPropsWithRef, ElementType } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./Text.css";

export interface TextProps extends ComponentPropsWithRef<"span"> {
  readonly variant?: "headline" | "title" | "subheading" | "leading" | "body" | "small";
  readonly isMuted?: boolean;
  /** What it is drawn as, such as "h2". */
  readonly as?: ElementType;
}

export function Text({ variant = "body", isMuted, as: Root = "span", className, ...attributes }: TextProps) {
  return (
    <Root
      {...attributes}
      className={joinClasses("dxu-text", isMuted && "dxu-muted", className)}
      data-dxu-variant={variant}
    />
  );
}

export interface AnchorProps extends ComponentPropsWithRef<"a"> {
  readonly underline?: boolean;
}

/** A link; without an address, a button that looks like one. */
export function Anchor({ underline = true, className, href, onClick, ref, ...attributes }: AnchorProps) {
  const shared = { className: joinClasses("dxu-anchor", !underline && "dxu-plain", className) };
  return href ? (
    <a {...attributes} {...shared} ref={ref} href={href} onClick={onClick} />
  ) : (
    <button {...(attributes as ComponentPropsWithRef<"button">)} {...shared} type="button" onClick={onClick as never} />
  );
}

export interface UnderlinedButtonProps extends ComponentPropsWithRef<"span"> {
  /** Called by pointer and keys; `onClick` only by the pointer, before it. */
  readonly onActivate?: () => void;
}

/** A link within a text, with which something is done. It breaks over lines as the text does. */
export function UnderlinedButton({ onActivate, onClick, className, ...attributes }: UnderlinedButtonProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button doesn't break over lines, and a link needs an address
    <span
      role="link"
      tabIndex={0}
      {...attributes}
      className={joinClasses("core-underlined-button", className)}
      onClick={(event) => {
        onClick?.(event);
        onActivate?.();
      }}
      onKeyUp={({ key }) => (key === "Enter" || key === " ") && onActivate?.()}
      // The space bar would scroll the page.
      onKeyDown={(event) => event.key === " " && event.preventDefault()}
    />
  );
}

/** What only screen readers get. */
export function VisuallyHidden({
  as: Root = "span",
  className,
  ...attributes
}: Omit<TextProps, "variant" | "isMuted">) {
  return <Root {...attributes} className={joinClasses("dxu-visually-hidden", className)} />;
}
