/*
 * Keeps what units and constants share: a phenomenon, a definition text and an optional fraction.
 * `fromJSONSync` fills them in, with the phenomenon as a reference that is resolved only when
 * awaited.
 */
import type { ConstantProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import { Phenomenon } from "./Phenomenon.ts";

/** A unit or a constant: `definition` times `numerator` / `denominator`. */
export abstract class DefinedItem extends SchemaItem {
  phenomenon?: DelayedPromiseWithProps<Phenomenon>;
  /** The units and constants that it is made of: "M*S(-2)". */
  definition = "";
  /**
   * Stays `undefined` when not given, so `hasNumerator` can tell a missing value from a given 1,
   * which the `numerator` getter cannot.
   */
  protected _numerator?: number;
  protected _denominator?: number;

  /** 1 when the item has none. */
  get numerator(): number {
    return this._numerator ?? 1;
  }

  get hasNumerator(): boolean {
    return this._numerator !== undefined;
  }

  /** 1 when the item has none. */
  get denominator(): number {
    return this._denominator ?? 1;
  }

  get hasDenominator(): boolean {
    return this._denominator !== undefined;
  }

  override fromJSONSync(props: ConstantProps): void {
    super.fromJSONSync(props);
    // A name that is absent or empty makes no reference and leaves `phenomenon` as it was.
    if (props.phenomenon)
      this.phenomenon = createItemReference(this.schema, props.phenomenon, Phenomenon, () =>
        this.describeMissing("phenomenon", props.phenomenon),
      );
    this.definition = props.definition;
    // Assigned without a check, unlike the phenomenon, so props that omit the fraction clear an
    // earlier one.
    this._numerator = props.numerator;
    this._denominator = props.denominator;
  }

  protected describeMissing(kind: string, name: string): string {
    return `The ${this.schemaItemType} ${this.fullName} has a ${kind} ("${name}") that cannot be found.`;
  }
}
