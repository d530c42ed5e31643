/*
 * Holds the appearance values that a display style replaces, with `undefined` for those it keeps.
 * JSON comes in through `fromJSON`, which hands out one shared instance when nothing is changed.
 * `override` lays the JSON form of the changes over that of an appearance and builds a new one
 * from the result.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { ColorDef } from "./ColorDef.ts";
import { SubCategoryAppearance, type SubCategoryAppearanceProps } from "./SubCategoryAppearance.ts";

/** What a display style changes of a sub-category's appearance. What is left out stays as it is. */
export class SubCategoryOverride {
  /** Changes nothing. */
  static readonly defaults: SubCategoryOverride = new SubCategoryOverride({});

  readonly color?: ColorDef;
  readonly invisible?: boolean;
  readonly weight?: number;
  readonly priority?: number;
  readonly material?: Id64String;
  /** From 0 (opaque) to 1. */
  readonly transparency?: number;

  private constructor({ color, invisible, weight, priority, material, transp }: SubCategoryAppearanceProps) {
    // The tests are against `undefined`, not for truth, so black, weight 0 and `invisible: false`
    // count as changes.
    if (color !== undefined) this.color = ColorDef.fromJSON(color);
    if (invisible !== undefined) this.invisible = invisible;
    if (weight !== undefined) this.weight = weight;
    if (priority !== undefined) this.priority = priority;
    if (material !== undefined) this.material = material;
    if (transp !== undefined) this.transparency = transp;
  }

  static fromJSON(json?: SubCategoryAppearanceProps): SubCategoryOverride {
    const override = new SubCategoryOverride(json ?? {});
    return override.anyOverridden ? override : SubCategoryOverride.defaults;
  }

  /** Whether this changes anything. */
  get anyOverridden(): boolean {
    // Checks the values, not the keys: a declared field can exist as a property that holds
    // `undefined`.
    return Object.values(this).some((value) => value !== undefined);
  }

  /** Returns the appearance with these changes. */
  override(appearance: SubCategoryAppearance): SubCategoryAppearance {
    // The changes are spread last so that they win: weight 3 and priority 5 under `{ weight: 0 }`
    // become 0 and 5. A fill that isn't set explicitly follows the new colour.
    return this.anyOverridden ? new SubCategoryAppearance({ ...appearance.toJSON(), ...this.toJSON() }) : appearance;
  }

  equals(other: SubCategoryOverride): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): SubCategoryAppearanceProps {
    const { color, invisible, weight, priority, material, transparency } = this;
    return {
      ...(color && { color: color.toJSON() }),
      ...(invisible !== undefined && { invisible }),
      ...(weight !== undefined && { weight }),
      ...(priority !== undefined && { priority }),
      ...(material !== undefined && { material }),
      ...(transparency !== undefined && { transp: transparency }),
    };
  }
}
