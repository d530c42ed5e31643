/*
 * Lays out a label, a field and a message, and connects them by ids. InputGrid inspects its direct
 * children twice: useSetup first settles which ids are needed, then giveIds clones the children
 * with them. Ids and labels that the caller has set win over generated ones. Children are
 * recognised by their element type, so a component that merely wraps a field passes through
 * unchanged. InputGroup and LabelledInput build on the grid: the group names itself by its label,
 * while the single input leaves the connecting to the grid.
 */
import {
  Children,
  type ComponentPropsWithRef,
  cloneElement,
  type ElementType,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useId,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { AutoSuggest } from "./AutoSuggest.tsx";
import { ComboBox } from "./ComboBox.tsx";
import { IconInput, Input, type InputStatus, Textarea, TextInput } from "./Input.tsx";
import { Select } from "./Select.tsx";
import { StatusMessage, type StatusMessageProps } from "./StatusMessage.tsx";
import "./InputGrid.css";

export type LabelPlacement = "default" | "inline";

export interface LabelProps extends ComponentPropsWithRef<"label"> {
  readonly required?: boolean;
  readonly disabled?: boolean;
  readonly displayStyle?: LabelPlacement;
  /**
   * The element to render. A "div" suits a label that names its target by id instead of pointing
   * at a field.
   */
  readonly as?: ElementType;
}

export function Label({
  required,
  disabled,
  displayStyle,
  as: Root = "label",
  className,
  children,
  ...attributes
}: LabelProps) {
  return (
    <Root
      {...attributes}
      className={joinClasses("dxu-input-label", required && "dxu-required", disabled && "dxu-disabled", className)}
      data-dxu-label-placement={displayStyle}
    >
      {children}
    </Root>
  );
}

/** Puts an icon or a button into the same frame as a field. */
export function InputWithDecorations({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-input-with-decorations", className)} />;
}

/**
 * Loose on purpose of reading: children may be of any component, so their props are cast where
 * they are used.
 */
type Props = Readonly<Record<string, unknown>> & { readonly id?: string; readonly children?: ReactNode };
type Child = ReactElement<Props>;

/**
 * Compared by identity with an element's type. A new field component has to be added here to get
 * an id and a description.
 */
const inputs: readonly unknown[] = [
  TextInput,
  Input,
  IconInput,
  Textarea,
  AutoSuggest,
  ComboBox,
  "input",
  "textarea",
  "select",
];
const isLabel = ({ type }: Child) => type === Label || type === "label";
/**
 * Kept out of the list above, because a select is named through its trigger and not through an id
 * on a field.
 */
const isSelect = ({ type }: Child) => type === Select;
const isDecorated = ({ type }: Child) => type === InputWithDecorations;
const isInput = ({ type }: Child) => inputs.includes(type);

export interface InputGridProps extends ComponentPropsWithRef<"div"> {
  readonly labelPlacement?: LabelPlacement;
}

/** A label, a field and a message, which it ties together for screen readers. */
export function InputGrid({ labelPlacement = "default", className, children, ...attributes }: InputGridProps) {
  // Flattens nested arrays and drops empty children, but doesn't look into fragments.
  const elements = Children.toArray(children);
  const ids = useSetup(elements.filter((child): child is Child => isValidElement(child)));
  return (
    <div {...attributes} className={joinClasses("dxu-input-grid", className)} data-dxu-label-placement={labelPlacement}>
      {elements.map((child) => (isValidElement<Props>(child) ? giveIds(child, ids) : child))}
    </div>
  );
}

/**
 * A missing id means that there is nothing to connect, and the clones then keep just what they
 * had.
 */
interface GridIds {
  readonly label?: string;
  readonly input?: string;
  readonly message?: string;
}

/**
 * Calls a hook, so it has to run in each render of the grid.
 */
function useSetup(children: readonly Child[]): GridIds {
  const prefix = useId();
  const label = children.find(isLabel);
  const message = children.find(({ type }) => type === StatusMessage);
  const hasSelect = children.some(isSelect);
  // Fields in a decorated frame are one level deeper and are brought up here to be found.
  const decorated = children.filter(isDecorated).flatMap((child) => Children.toArray(child.props.children));
  // Direct children come first, so they win over a field in a frame.
  const input = [...children, ...decorated].find((child) => isValidElement<Props>(child) && isInput(child)) as
    | Child
    | undefined;
  // A combo box takes the id of its field in `inputProps`, so an id given there is the one to
  // respect.
  const inputProps = input?.type === ComboBox ? (input.props.inputProps as Props | undefined) : input?.props;
  return {
    // A label points at its field. The button of a select is no field: it names its label.
    label: hasSelect ? (label?.props.id ?? `${prefix}--label`) : undefined,
    input: label && input && !hasSelect ? (inputProps?.id ?? `${prefix}--input`) : undefined,
    message: message && (message.props.id ?? `${prefix}--message`),
  };
}

function giveIds(child: Child, ids: GridIds): ReactNode {
  const { props } = child;
  // With a select in the grid `ids.input` is undefined, so the label gets an id and no generated
  // `htmlFor`.
  if (isLabel(child)) return cloneElement(child, { htmlFor: props.htmlFor ?? ids.input, id: props.id ?? ids.label });
  if (child.type === StatusMessage) return cloneElement(child, { id: props.id ?? ids.message });
  if (isDecorated(child)) {
    // Only the fields in the frame are cloned; its icons and buttons stay as they are.
    const inner = Children.map(props.children, (part) =>
      isValidElement<Props>(part) && isInput(part) ? giveIds(part, ids) : part,
    );
    return cloneElement(child, undefined, inner);
  }
  // Adds to a description instead of replacing it: "hint" and "x--message" become "hint
  // x--message". With neither, undefined leaves the attribute out.
  const describe = (own: Props | undefined) => ({
    "aria-describedby": joinClasses(own?.["aria-describedby"] as string | undefined, ids.message) || undefined,
  });
  if (isSelect(child)) {
    const own = props.triggerProps as Props | undefined;
    // The order matters: the caller's own `aria-labelledby` overrides the label's id, while the
    // merged description comes last so that `own` can't undo it.
    return cloneElement(child, { triggerProps: { "aria-labelledby": ids.label, ...own, ...describe(own) } });
  }
  // Has to come before the general case, since a combo box is also in `inputs` but takes these
  // props one level deeper.
  if (child.type === ComboBox) {
    const own = props.inputProps as Props | undefined;
    return cloneElement(child, { inputProps: { ...own, id: own?.id ?? ids.input, ...describe(own) } });
  }
  return isInput(child) ? cloneElement(child, { id: props.id ?? ids.input, ...describe(props) }) : child;
}

interface LabelledProps {
  readonly label?: ReactNode;
  /** A text, or an element that is shown as it is. */
  readonly message?: ReactNode;
  readonly status?: InputStatus;
  readonly svgIcon?: ReactNode;
  readonly displayStyle?: LabelPlacement;
  readonly required?: boolean;
  readonly disabled?: boolean;
}

export interface InputGroupProps extends LabelledProps, ComponentPropsWithRef<"div"> {
  readonly labelProps?: LabelProps;
  readonly innerProps?: ComponentPropsWithRef<"div">;
  readonly messageProps?: StatusMessageProps;
}

/** Several controls under one label. */
export function InputGroup({
  label,
  message,
  status,
  svgIcon,
  displayStyle = "default",
  required = false,
  disabled = false,
  labelProps,
  innerProps,
  messageProps,
  className,
  children,
  ...attributes
}: InputGroupProps) {
  // Used both for the label and for the group's `aria-labelledby`; an id in `labelProps` replaces
  // it in both places.
  const labelId = useId();
  return (
    <InputGrid
      role="group"
      aria-labelledby={label ? (labelProps?.id ?? labelId) : undefined}
      {...attributes}
      labelPlacement={displayStyle}
      className={joinClasses("dxu-input-group-wrapper", className)}
      data-dxu-status={status}
    >
      {label && (
        <Label as="div" id={labelId} required={required} disabled={disabled} {...labelProps}>
          {label}
        </Label>
      )}
      <div {...innerProps} className={joinClasses("dxu-input-group", innerProps?.className)}>
        {children}
      </div>
      <BottomMessage
        message={message}
        status={status}
        svgIcon={svgIcon}
        displayStyle={displayStyle}
        messageProps={messageProps}
      />
    </InputGrid>
  );
}

function BottomMessage({
  message,
  status,
  svgIcon,
  displayStyle,
  messageProps,
}: Pick<InputGroupProps, "message" | "status" | "svgIcon" | "displayStyle" | "messageProps">) {
  if (isValidElement(message)) return message;
  // A status or an icon alone is enough for a message line, even without text.
  if (!message && !status && !svgIcon) return null;
  return (
    <StatusMessage status={status} startIcon={svgIcon} {...messageProps}>
      {displayStyle === "inline" ? undefined : message}
    </StatusMessage>
  );
}

export interface LabelledInputProps
  extends LabelledProps,
    Omit<ComponentPropsWithRef<"input">, "size" | "required" | "disabled"> {
  /**
   * Spread after `labelPlacement`, so it can override the placement, but not the status.
   */
  readonly wrapperProps?: InputGridProps;
  readonly labelProps?: LabelProps;
}

/** A text field with its label, and a message below. */
export function LabelledInput({
  label,
  message,
  status,
  svgIcon,
  displayStyle = "default",
  required,
  disabled,
  wrapperProps,
  labelProps,
  ...input
}: LabelledInputProps) {
  // The parts are direct children of the grid, which is what lets it connect them. `required` and
  // `disabled` go to the label as well as to the field.
  return (
    <InputGrid labelPlacement={displayStyle} {...wrapperProps} data-dxu-status={status}>
      {label && (
        <Label required={required} disabled={disabled} {...labelProps}>
          {label}
        </Label>
      )}
      <TextInput {...input} required={required} disabled={disabled} status={status} />
      {isValidElement(message) || !message ? (
        message
      ) : (
        <StatusMessage status={status} startIcon={svgIcon}>
          {message}
        </StatusMessage>
      )}
    </InputGrid>
  );
}
