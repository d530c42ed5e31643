import type { Id64String } from "#core/ids/Id64.ts";
import type { Varnix } from "./Varnix.ts";

/** A scheme for the codes of elements: no two of them have the same code within their scope. */
export class CodeSpec {
  readonly varnix: Varnix;
  readonly id: Id64String;
  readonly name: string;
  /** What the scheme's application keeps with it. */
  properties: Record<string, unknown>;

  private constructor(varnix: Varnix, id: Id64String, name: string, properties: Record<string, unknown>) {
    this.varnix = varnix;
    this.id = id;
    this.name = name;
    this.properties = properties;
  }

  static createFromJson(
    varnix: Varnix,
    id: Id64String,
    name: string,
    properties: Record<string, unknown> = {},
  ): CodeSpec {
    return new CodeSpec(varnix, id, name, properties);
  }
}
