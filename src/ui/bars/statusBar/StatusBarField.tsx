import { type ComponentPropsWithRef, type ReactNode, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { Popover, type PopoverProps } from "#ui/kit/overlay/Popover.tsx";
import "./StatusBarField.css";

export interface StatusBarFieldProps extends Omit<ComponentPropsWithRef<"button">, "type"> {}

/** A field of the status bar: a button when a click does something, and else a text. */
export function StatusBarField({ onClick, className, ref, ...attributes }: StatusBarFieldProps) {
  const classes = joinClasses("uifw-status-field", className);
  if (onClick) return <button {...attributes} ref={ref} type="button" className={classes} onClick={onClick} />;
  const { title, style, id, children } = attributes;
  return (
    <span id={id} title={title} className={classes} style={style}>
      {children}
    </span>
  );
}

export interface StatusBarIndicatorProps extends StatusBarFieldProps {
  /** What the field opens. */
  readonly popup?: ReactNode;
  readonly defaultIsOpen?: boolean;
}

/** A field that may open something above the bar. */
export function StatusBarIndicator({ popup, defaultIsOpen = false, onClick, ...field }: StatusBarIndicatorProps) {
  const [isOpen, setOpen] = useState(defaultIsOpen);
  if (!popup) return <StatusBarField {...field} onClick={onClick} />;
  return (
    <StatusBarPopover visible={isOpen} onVisibleChange={setOpen} content={popup}>
      {/* The popover opens it with the click. */}
      <StatusBarField {...field} onClick={onClick ?? (() => {})} />
    </StatusBarPopover>
  );
}

export const StatusBarLabelSide = { Left: "left", Right: "right" } as const;
export type StatusBarLabelSide = (typeof StatusBarLabelSide)[keyof typeof StatusBarLabelSide];

export interface StatusBarLabelIndicatorProps extends StatusBarIndicatorProps {
  readonly iconSpec?: IconSpec;
  readonly label?: ReactNode;
  /** The side of the icon on which the label stands. */
  readonly labelSide?: StatusBarLabelSide;
}

/** A field with an icon and a label. */
export function StatusBarLabelIndicator({
  iconSpec,
  label,
  labelSide = StatusBarLabelSide.Left,
  ...indicator
}: StatusBarLabelIndicatorProps) {
  const icon = iconSpec && <SpecIcon iconSpec={iconSpec} />;
  return (
    <StatusBarIndicator {...indicator}>
      {labelSide === StatusBarLabelSide.Right && icon}
      {label}
      {labelSide === StatusBarLabelSide.Left && icon}
    </StatusBarIndicator>
  );
}

/** What a field opens: a box that ends at the bar. */
export function StatusBarPopover({ middleware, className, ...popover }: PopoverProps) {
  return (
    <Popover
      placement="top-start"
      {...popover}
      middleware={{ ...middleware, offset: 4 }}
      className={joinClasses("uifw-status-popover", className)}
    />
  );
}

export interface StatusBarDialogProps extends Omit<ComponentPropsWithRef<"section">, "title"> {
  readonly title?: ReactNode;
  /** Stand beside the title. */
  readonly buttons?: ReactNode;
}

/** What stands in the box of a field, under its title. */
export function StatusBarDialog({ title, buttons, className, children, ...attributes }: StatusBarDialogProps) {
  return (
    <section {...attributes} className={joinClasses("uifw-status-dialog", className)}>
      {title && <StatusBarDialog.TitleBar title={title}>{buttons}</StatusBarDialog.TitleBar>}
      {children}
    </section>
  );
}

StatusBarDialog.TitleBar = function TitleBar({
  title,
  className,
  children,
}: {
  readonly title: ReactNode;
  readonly className?: string;
  readonly children?: ReactNode;
}) {
  return (
    <header className={className}>
      <h2>{title}</h2>
      {children}
    </header>
  );
};
