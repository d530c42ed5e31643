import type { ElementProps } from "#common/element/ElementProps.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import { DefinitionElement } from "./DefinitionElement.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

/** How a surface reflects light, and the images that are put on it. */
export class RenderMaterialElement extends DefinitionElement {
  static override readonly className: string = "RenderMaterial";

  /** A copy uses the copies of the textures. */
  static override async onCloned(
    context: VarnixElementCloneContext,
    sourceProps: ElementProps,
    targetProps: ElementProps,
  ): Promise<void> {
    await super.onCloned(context, sourceProps, targetProps);
    const sourceMaps = mapsOf(sourceProps);
    const targetMaps = mapsOf(targetProps);
    if (!sourceMaps || !targetMaps) return;
    for (const [name, source] of Object.entries(sourceMaps)) {
      if (!JsonUtils.isObject(source)) {
        targetMaps[name] = source;
        continue;
      }
      const { TextureId: textureId } = source;
      const target = targetMaps[name];
      if (typeof textureId === "string" && Id64.isValidId64(textureId) && JsonUtils.isObject(target))
        target.TextureId = context.findTargetElementId(textureId);
    }
  }
}

/** The images of a material, by what they are for. */
function mapsOf({ jsonProperties }: ElementProps): Record<string, unknown> | undefined {
  let value: unknown = jsonProperties;
  for (const name of ["materialAssets", "renderMaterial", "Map"])
    value = JsonUtils.isObject(value) ? value[name] : undefined;
  return JsonUtils.isObject(value) ? value : undefined;
}
