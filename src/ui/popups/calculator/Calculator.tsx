/*
 * Keeps the whole calculation as one text, which keys and typing both edit, and works it out only
 * on "=", Enter or OK. `evaluate` turns the text into a number; "=" writes that back into the
 * field, while Enter and OK hand it to `onOk`. A text that gives no number stays as it is and is
 * marked invalid until the next change.
 */
import { type ReactNode, useState } from "react";
import { readDecimal } from "#frontend/quantity/readDecimal.ts";
import { parseExpression } from "#frontend/tools/trivec/parseExpression.ts";
import { Button, type ButtonProps } from "#ui/kit/input/Button.tsx";
import { IconInput, Input } from "#ui/kit/input/Input.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./calculator.css";

export interface CalculatorProps {
  readonly initialValue?: number;
  /** Stands before the number. */
  readonly resultIcon?: ReactNode;
  readonly onOk?: (value: number) => void;
  readonly onCancel?: () => void;
}

/**
 * First what goes into the text for `evaluate`, then the sign that the key shows.
 */
const operators = [
  ["+", "+"],
  ["-", "−"],
  ["*", "×"],
  ["/", "÷"],
] as const;

/** Computes a number, by its keys or by what people type. */
export function Calculator({ initialValue = 0, resultIcon, onOk, onCancel }: CalculatorProps) {
  const { translate } = useTranslation();
  // The initial value is read at mount only; a later change of the prop leaves the text alone.
  const [text, setText] = useState(String(initialValue));
  /** Whether the next digit begins another number. */
  const [isResult, setIsResult] = useState(true);
  const [isWrong, setWrong] = useState(false);
  // Every edit passes through here, so that typing, too, ends the state of a finished result and
  // removes the mark of an error.
  const change = (next: string) => {
    setText(next);
    setIsResult(false);
    setWrong(false);
  };
  // `use` runs only when there is a number, so `onOk` never gets `undefined`.
  const compute = (use: (value: number) => void) => {
    const value = evaluate(text);
    if (value === undefined) setWrong(true);
    else use(value);
  };
  const showResult = (value: number) => {
    // This must come first: `change` clears the flag that the next line sets.
    change(String(value));
    setIsResult(true);
  };
  const Field = resultIcon ? IconInput : Input;
  // With the result 15 shown, "2" gives "2" and then "5" gives "25". Operators don't look at the
  // flag, so "×" goes on from the result with "15 * ".
  const addDigit = (character: string) => change(isResult ? character : text + character);
  return (
    <div className="uifw-calculator">
      <Field
        icon={resultIcon}
        setFocus
        aria-label={translate("calculator.label")}
        aria-invalid={isWrong || undefined}
        value={text}
        onChange={({ target }) => change(target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter") return;
          // Keeps Enter from also doing what the browser would, such as submitting a form around
          // the field.
          event.preventDefault();
          compute((value) => onOk?.(value));
        }}
      />
      <div className="uifw-calculator-keys">
        {["7", "8", "9", "4", "5", "6", "1", "2", "3", "0", "."].map((key) => (
          <ValueButton key={key} keyChar={key} onClick={addDigit} />
        ))}
        <SquareButton onClick={() => compute(showResult)}>=</SquareButton>
      </div>
      <div className="uifw-calculator-operators">
        {operators.map(([operator, sign]) => (
          <OperatorButton key={operator} operator={operator} onClick={(chosen) => change(`${text} ${chosen} `)}>
            {sign}
          </OperatorButton>
        ))}
      </div>
      <div className="uifw-calculator-end">
        <Button size="small" onClick={() => change("")}>
          {translate("calculator.clear")}
        </Button>
        <Button size="small" onClick={onCancel}>
          {translate("dialog.cancel")}
        </Button>
        <Button size="small" styleType="high-visibility" onClick={() => compute((value) => onOk?.(value))}>
          {translate("dialog.ok")}
        </Button>
      </div>
    </div>
  );
}

/** Returns what a text such as "3 * 1.5 - 2" comes to; `undefined` if that is no number. */
export function evaluate(text: string): number | undefined {
  // `Number.isFinite` turns down NaN and the infinities, which leaves `undefined` as the one sign
  // of a part that can't be read.
  const toNumber = (part: string) => {
    const value = readDecimal(part);
    return Number.isFinite(value) ? value : undefined;
  };
  // `??` lets a result of 0 stand; only a missing one makes the whole text be read as a single
  // number.
  const value = parseExpression(text, toNumber) ?? toNumber(text);
  // People never wrote the last digits of 0.1 + 0.2.
  return value === undefined ? undefined : Number(value.toPrecision(14));
}

export function SquareButton(props: ButtonProps) {
  return <Button size="small" {...props} />;
}

/**
 * `onClick` is declared anew to get the character instead of the event, so one handler serves all
 * the digits.
 */
export interface ValueButtonProps extends Omit<ButtonProps, "onClick"> {
  readonly keyChar: string;
  readonly onClick: (keyChar: string) => void;
}

/** The key of a digit. */
export function ValueButton({ keyChar, onClick, ...button }: ValueButtonProps) {
  return (
    <SquareButton {...button} onClick={() => onClick(keyChar)}>
      {keyChar}
    </SquareButton>
  );
}

export interface OperatorButtonProps extends Omit<ButtonProps, "onClick"> {
  readonly operator: string;
  readonly onClick: (operator: string) => void;
}

/** The key of an operator, which shows its children. */
export function OperatorButton({ operator, onClick, ...button }: OperatorButtonProps) {
  return <SquareButton {...button} onClick={() => onClick(operator)} />;
}
