import { RenderMaterial } from "#common/render/RenderMaterial.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { CreateRenderMaterialArgs } from "#frontend/render/RenderSystem.ts";

/** How a surface reflects light. */
export class Material extends RenderMaterial {
  /** Replaces the colour of the surface. */
  readonly diffuseColor: ColorDef | undefined;
  /** How bright the surface is in light, from 0 to 1. With 0 light doesn't matter: it has its own colour everywhere. */
  readonly diffuseWeight: number;
  readonly specularColor: ColorDef;
  /** How strong highlights are, from 0 to 1. */
  readonly specularWeight: number;
  /** How small highlights are. */
  readonly specularExponent: number;
  /** From 0 (invisible) to 1. */
  readonly alpha: number;

  constructor(args: CreateRenderMaterialArgs) {
    super(args);
    this.diffuseColor = args.diffuse?.color;
    this.diffuseWeight = args.diffuse?.weight ?? 1;
    this.specularColor = args.specular?.color ?? ColorDef.white;
    this.specularWeight = args.specular?.weight ?? 0;
    this.specularExponent = args.specular?.exponent ?? 13.5;
    this.alpha = args.alpha ?? 1;
  }
}
