import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { AnnotationTextStyle } from "#backend/elements/AnnotationTextStyle.ts";
import type { TextBlock } from "#common/text/TextBlock.ts";
import type { TextBlockComponent } from "#common/text/TextBlockComponent.ts";
import { TextStyleSettings } from "#common/text/TextStyleSettings.ts";
import type { Id64String } from "#core/ids/Id64.ts";

export type FindTextStyle = (id: Id64String) => TextStyleSettings;

/** Finds the settings of text styles. Anything that isn't a style has the default ones. */
export function createFindTextStyleImpl(varnix: VarnixDb): FindTextStyle {
  return (id) => {
    const style = id ? varnix.elements.tryGetElement(id, AnnotationTextStyle) : undefined;
    return style?.settings ?? TextStyleSettings.fromJSON();
  };
}

export interface TextStyleResolverArgs {
  readonly textBlock: TextBlock;
  /** Empty for a text without a style. */
  readonly textStyleId: Id64String;
  readonly varnix: VarnixDb;
  readonly findTextStyle?: FindTextStyle;
}

/** Says how each piece of a text looks: as its style, with the changes of the block, the paragraph and the run on top. */
export class TextStyleResolver {
  readonly blockSettings: TextStyleSettings;

  constructor({ textBlock, textStyleId, varnix, findTextStyle }: TextStyleResolverArgs) {
    const find = findTextStyle ?? createFindTextStyleImpl(varnix);
    this.blockSettings = this.resolve(textBlock, find(textStyleId));
  }

  /** @param around the settings of what the component stands in */
  resolve({ styleOverrides }: TextBlockComponent, around: TextStyleSettings = this.blockSettings): TextStyleSettings {
    return Object.keys(styleOverrides).length > 0 ? around.clone(styleOverrides) : around;
  }
}
