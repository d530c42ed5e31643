/*
 * Wraps the browser's own checkbox and radio inputs, so that state, keys and forms work as in
 * plain HTML. Checkbox, Radio and ToggleSwitch share Labelled, which puts the input inside a
 * `label` element so that a click on the text reaches it. RadioTile builds its own label, since it
 * also has an icon and a description. Remaining props go to the input, and `type` is set after
 * them so that they can't change it.
 */
import { type ComponentPropsWithRef, type MouseEventHandler, type ReactNode, useEffect, useId, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import "./Checkbox.css";

/**
 * `size` is left out because the HTML attribute is a number, while ToggleSwitch gives the name its
 * own meaning.
 */
interface ChoiceProps extends Omit<ComponentPropsWithRef<"input">, "size" | "type"> {
  readonly label?: ReactNode;
  readonly status?: "positive" | "warning" | "negative";
}

/**
 * `className` and `style` are used only when there is a label; without one the caller has to put
 * them on the control itself.
 */
interface LabelledProps {
  readonly label: ReactNode;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  readonly isDisabled?: boolean;
  readonly children: ReactNode;
}

/** Puts a label beside a control; without a label there is only the control. */
function Labelled({ label, className, style, isDisabled, children }: LabelledProps) {
  return label ? (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children
    <label className={joinClasses("dxu-choice", isDisabled && "dxu-disabled", className)} style={style}>
      {children}
      <span>{label}</span>
    </label>
  ) : (
    children
  );
}

export interface CheckboxProps extends ChoiceProps {
  /** Some of the things that it represents are chosen. */
  readonly indeterminate?: boolean;
}

export function Checkbox({
  label,
  status,
  indeterminate = false,
  className,
  style,
  ref,
  ...attributes
}: CheckboxProps) {
  // The effect needs the element even when the caller passes no ref; `useRefs` serves both.
  const element = useRef<HTMLInputElement>(null);
  const { checked } = attributes;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the browser ends this state when the box is checked
  useEffect(() => {
    // HTML has no attribute for this state, so it can't be given in the JSX and has to be set on
    // the element after rendering.
    if (element.current) element.current.indeterminate = indeterminate;
  }, [indeterminate, checked]);
  // The caller's class and style belong on the outermost element. With a label, class "x" goes to
  // the `label` and the input has only its own; without one, the input gets "x". Given to both, a
  // margin would count twice.
  const outer = label ? undefined : { className, style };
  return (
    <Labelled label={label} className={className} style={style} isDisabled={attributes.disabled}>
      <input
        {...attributes}
        type="checkbox"
        ref={useRefs(element, ref)}
        className={joinClasses("dxu-checkbox", outer?.className)}
        style={outer?.style}
        data-dxu-status={status}
      />
    </Labelled>
  );
}

/**
 * Needs no ref of its own, so the caller's stays in `attributes` and goes straight to the input.
 */
export function Radio({ label, status, className, style, ...attributes }: ChoiceProps) {
  const outer = label ? undefined : { className, style };
  return (
    <Labelled label={label} className={className} style={style} isDisabled={attributes.disabled}>
      <input
        {...attributes}
        type="radio"
        className={joinClasses("dxu-radio", outer?.className)}
        style={outer?.style}
        data-dxu-status={status}
      />
    </Labelled>
  );
}

/**
 * Browsers don't hold a checkbox still for `readOnly`; the owner's `checked` does that. `readOnly`
 * also tells React that `checked` without `onChange` is intended.
 */
export interface ToggleSwitchProps extends ChoiceProps {
  readonly size?: "small";
}

/** Switches something on and off at once. With `readOnly` its owner changes it in `onClick`. */
export function ToggleSwitch({ label, status, size, className, style, ...attributes }: ToggleSwitchProps) {
  const outer = label ? undefined : { className, style };
  return (
    <Labelled label={label} className={className} style={style} isDisabled={attributes.disabled}>
      <input
        {...attributes}
        type="checkbox"
        // biome-ignore lint/a11y/useAriaPropsForRole: the browser tells whether it is checked
        role="switch"
        className={joinClasses("dxu-toggle-switch", outer?.className)}
        style={outer?.style}
        data-dxu-status={status}
        data-dxu-size={size}
      />
    </Labelled>
  );
}

export interface RadioTileProps extends Omit<ChoiceProps, "children"> {
  readonly description?: ReactNode;
  readonly icon?: ReactNode;
}

/** One of a few choices that are told apart by more than a word. */
export function RadioTile({ label, description, icon, status, className, style, ...attributes }: RadioTileProps) {
  // Serves two elements: the description has the bare id, the label the one with "-label". Without
  // `aria-labelledby`, the whole tile would name the radio, description included.
  const id = useId();
  return (
    <label className={joinClasses("dxu-radio-tile", className)} style={style}>
      {icon}
      <span className="dxu-choice">
        <input
          {...attributes}
          type="radio"
          className="dxu-radio"
          aria-labelledby={`${id}-label`}
          aria-describedby={description ? id : undefined}
        />
        <span id={`${id}-label`}>{label}</span>
      </span>
      {description && (
        <span id={id} className="dxu-radio-tile-description">
          {description}
        </span>
      )}
    </label>
  );
}

export interface RadioTileGroupProps extends ComponentPropsWithRef<"fieldset"> {
  readonly label?: ReactNode;
}

/**
 * Doesn't give the tiles a `name`: they exclude each other only if the caller gives them all the
 * same one. `disabled` on the fieldset disables every input within it.
 */
export function RadioTileGroup({ label, className, children, ...attributes }: RadioTileGroupProps) {
  return (
    <fieldset {...attributes} className={joinClasses("dxu-radio-tile-group", className)}>
      {label && <legend>{label}</legend>}
      <div className="dxu-radio-tiles">{children}</div>
    </fieldset>
  );
}

/**
 * Picks `label` and a few others, so `indeterminate` and `status` can't be set on a list item.
 */
export interface CheckListBoxItemProps extends Pick<CheckboxProps, "checked" | "disabled" | "label" | "onChange"> {
  readonly onClick?: MouseEventHandler<HTMLInputElement>;
  readonly className?: string;
  readonly style?: React.CSSProperties;
}

/** An item of a list in which several can be checked. The list has the class "core-chk-listbox". */
export function CheckListBoxItem({ className, style, ...checkbox }: CheckListBoxItemProps) {
  // The caller's class and style go through Checkbox, so they land on its label, or on the input
  // if there is none, and not on the `li`. The test id is always on the input.
  return (
    <li>
      <Checkbox
        {...checkbox}
        className={joinClasses("core-chk-listboxitem-checkbox", className)}
        style={style}
        data-testid="core-chk-listboxitem-checkbox"
      />
    </li>
  );
}
