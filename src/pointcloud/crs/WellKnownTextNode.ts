import { ASystem } from "#pointcloud/base/ASystem.ts";

/** Deeper texts aren't coordinate systems. */
const maxDepth = 50;

/** A keyword of well-known text with its arguments, or a single argument. */
export class WellKnownTextNode {
  private readonly name: string;
  private readonly args: readonly WellKnownTextNode[];

  private constructor(name: string, args: readonly WellKnownTextNode[]) {
    this.name = name;
    this.args = args;
  }

  /** Throws if the text isn't well formed. */
  static parse(text: string): WellKnownTextNode {
    // Quoted names may hold any other sign, and quotes twice.
    const tokens = text.match(/"(?:[^"]|"")*"|[[\](),]|[^\s"[\](),]+/g) ?? [];
    let index = 0;
    const isClosing = (token: string | undefined) => token === "]" || token === ")";
    const parseNode = (depth: number): WellKnownTextNode => {
      const name = tokens[index++];
      const isName = name !== undefined && !/^[[\](),]$/.test(name);
      ASystem.assert0(isName && depth < maxDepth, `Unexpected ${name ?? "end"} in the text of a coordinate system`);
      if (tokens[index] !== "[" && tokens[index] !== "(") return new WellKnownTextNode(name, []);
      const args: WellKnownTextNode[] = [];
      do {
        index++;
        args.push(parseNode(depth + 1));
      } while (tokens[index] === ",");
      ASystem.assert0(isClosing(tokens[index++]), `The brackets of ${name} are not closed`);
      return new WellKnownTextNode(name, args);
    };
    return parseNode(0);
  }

  /** The keyword; of a plain argument its text, with the quotes if it has some. */
  getName(): string {
    return this.name;
  }

  getArgument(index: number): WellKnownTextNode {
    const argument = this.getOptionalArgument(index);
    ASystem.assert0(argument !== undefined, `${this.name} has no argument ${index}`);
    return argument;
  }

  getOptionalArgument(index: number): WellKnownTextNode | undefined {
    return this.args[index];
  }

  getArgumentByName(keyword: string): WellKnownTextNode | undefined {
    return this.getArgumentsByName(keyword)[0];
  }

  getArgumentsByName(keyword: string): readonly WellKnownTextNode[] {
    return this.args.filter(({ name }) => name.toUpperCase() === keyword);
  }
}
