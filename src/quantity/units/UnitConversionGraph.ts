export interface GraphEdge {
  readonly v: string;
  readonly w: string;
}

export interface ExponentLabel {
  /** How often the target is a factor of the source. */
  readonly exponent: number;
}

/** A directed graph: nodes are units and constants by full name, edges lead to what they are defined with. */
export class UnitConversionGraph<Node> {
  private label?: string;
  private readonly nodes = new Map<string, Node>();
  private readonly edges = new Map<string, Map<string, ExponentLabel>>();

  setGraph(label: string): void {
    this.label = label;
  }

  graph(): string | undefined {
    return this.label;
  }

  setNode(key: string, label: Node): void {
    this.nodes.set(key, label);
  }

  hasNode(key: string): boolean {
    return this.nodes.has(key);
  }

  node(key: string): Node | undefined {
    return this.nodes.get(key);
  }

  setEdge(from: string, to: string, label: ExponentLabel): void {
    let edges = this.edges.get(from);
    if (edges === undefined) {
      edges = new Map();
      this.edges.set(from, edges);
    }
    edges.set(to, label);
  }

  edge(from: string, to: string): ExponentLabel | undefined {
    return this.edges.get(from)?.get(to);
  }

  /** In the order in which they were set; `undefined` for a node that isn't in the graph. */
  outEdges(key: string): GraphEdge[] | undefined {
    if (!this.nodes.has(key)) return undefined;
    return Array.from(this.edges.get(key)?.keys() ?? [], (w) => ({ v: key, w }));
  }
}
