import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";

/** One class with what it derives from. */
interface HierarchyNode {
  key: SchemaItemKey;
  baseClass?: HierarchyNode;
  readonly mixins: HierarchyNode[];
  /** Whether another class has ever derived from it; a class without any cannot close a cycle. */
  hasDerived: boolean;
}

/**
 * Which class derives from which, for all schemas of a context, without loading any of them.
 * Classes are told apart by schema and name, whatever their case and the version of the schema.
 */
export class EntoClassHierarchy {
  /** Grows with every change that can alter what a class inherits; what was derived from an older state is stale. */
  revision = 0;
  private readonly nodes = new Map<string, HierarchyNode>();

  /**
   * Records that a class derives from another, or from a mixin. A class has one base class: a new one replaces it.
   * Refuses a class that would come to derive from itself.
   */
  addBaseClass(classKey: SchemaItemKey, baseKey: SchemaItemKey, isMixin = false): void {
    const node = this.nodeOf(classKey);
    const base = this.nodeOf(baseKey);
    if (node === base || (node.hasDerived && collectAncestors(base, new Set()).has(node)))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The class ${classKey.fullName} cannot derive from ${baseKey.fullName}, which derives from ${classKey.fullName} itself.`,
      );
    base.hasDerived = true;
    if (!isMixin) node.baseClass = base;
    else if (!node.mixins.includes(base)) node.mixins.push(base);
    this.revision++;
  }

  /** Forgets that a class derives from another, base class or mixin. */
  removeBaseClass(classKey: SchemaItemKey, baseKey: SchemaItemKey): void {
    const node = this.nodes.get(classKey.identity);
    const base = this.nodes.get(baseKey.identity);
    if (node === undefined || base === undefined) return;
    if (node.baseClass === base) node.baseClass = undefined;
    const index = node.mixins.indexOf(base);
    if (index >= 0) node.mixins.splice(index, 1);
    this.revision++;
  }

  /** Forgets what the classes of a schema derive from, when the schema leaves the context. */
  removeSchema(schemaKey: SchemaKey): void {
    for (const node of this.nodes.values()) {
      if (!node.key.schemaKey.compareByName(schemaKey)) continue;
      node.baseClass = undefined;
      node.mixins.length = 0;
    }
    this.revision++;
  }

  /**
   * All that a class derives from, in the order in which it overrides: the base class and its ancestors,
   * then each mixin with its own.
   */
  getBaseClassKeys(classKey: SchemaItemKey): SchemaItemKey[] {
    const node = this.nodes.get(classKey.identity);
    if (node === undefined) return [];
    return Array.from(collectAncestors(node, new Set()), (ancestor) => ancestor.key);
  }

  private nodeOf(key: SchemaItemKey): HierarchyNode {
    const { identity } = key;
    let node = this.nodes.get(identity);
    if (node === undefined) {
      node = { key, mixins: [], hasDerived: false };
      this.nodes.set(identity, node);
    }
    return node;
  }
}

function collectAncestors(node: HierarchyNode, found: Set<HierarchyNode>): Set<HierarchyNode> {
  // The base class line is walked in a loop, so that a long one does not exhaust the stack.
  const line: HierarchyNode[] = [];
  for (let at: HierarchyNode | undefined = node; at !== undefined; at = at.baseClass) {
    if (at !== node) {
      if (found.has(at)) break;
      found.add(at);
    }
    line.push(at);
  }
  for (const at of line.reverse())
    for (const mixin of at.mixins) {
      if (found.has(mixin)) continue;
      found.add(mixin);
      collectAncestors(mixin, found);
    }
  return found;
}
