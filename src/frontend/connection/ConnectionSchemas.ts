import { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
import { QueriedSchemaView } from "#schema/view/QueriedSchemaView.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import { SchemaViewManager } from "#schema/view/SchemaViewManager.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** What the schemas of a model say, read when it is asked for and kept while they stay the same. */
export class ConnectionSchemas {
  private readonly varnix: VarnixConnection;
  private readonly queries: QueriedSchemaView;
  private readonly views: SchemaViewManager;
  private loaded: { readonly context: SchemaContext; readonly token: Promise<string | undefined> } | undefined;
  /** Stands in for the context until it is known whether the schemas have changed. */
  private waiting: SchemaContext | undefined;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    this.queries = new QueriedSchemaView((query) => varnix.createQueryReader(query));
    this.views = new SchemaViewManager(this.queries);
  }

  /** Finds the schemas with all that they hold. */
  get context(): SchemaContext {
    if (this.waiting) return this.waiting;
    this.loaded ??= { context: this.createContext(), token: this.fetchToken() };
    return this.loaded.context;
  }

  /** The compact tables of the schemas; see `SchemaViewManager`. */
  getView(schemas?: readonly string[]): Promise<SchemaView> {
    return this.views.getSchemaView(schemas);
  }

  /** Gives up what was read if the model has others by now, or if that can't be found out. Never fails. */
  async invalidateIfChanged(): Promise<void> {
    await Promise.all([this.views.invalidateIfChanged(), this.invalidateContextIfChanged()]);
  }

  reset(): void {
    this.views.reset();
    this.loaded = undefined;
    this.waiting = undefined;
  }

  private async invalidateContextIfChanged(): Promise<void> {
    const { loaded } = this;
    if (loaded === undefined) return;
    const tokens = Promise.all([loaded.token, this.fetchToken()]);
    const waiting = new SchemaContext();
    waiting.addLocater({
      getSchema: (key, matchType) => tokens.then(() => this.context.getSchema(key, matchType)),
      getSchemaInfo: (key, matchType) => tokens.then(() => this.context.getSchemaInfo(key, matchType)),
      getSchemaSync: () => undefined,
    });
    this.waiting = waiting;
    const [before, now] = await tokens;
    if (this.loaded === loaded && (now === undefined || now !== before)) this.loaded = undefined;
    if (this.waiting === waiting) this.waiting = undefined;
  }

  private fetchToken(): Promise<string | undefined> {
    return this.queries.fetchSchemaToken().catch(() => undefined);
  }

  private createContext(): SchemaContext {
    const context = new SchemaContext();
    let locater: Promise<Required<ISchemaLocater>> | undefined;
    const findLocater = () => {
      locater ??= this.loadLocater();
      return locater;
    };
    context.addLocater({
      getSchema: async (...args) => (await findLocater()).getSchema(...args),
      getSchemaInfo: async (...args) => (await findLocater()).getSchemaInfo(...args),
      getSchemaSync: () => undefined,
    });
    return context;
  }

  /** What reads schemas is much code, and most views do without. */
  private async loadLocater(): Promise<Required<ISchemaLocater>> {
    const { QueriedSchemaLocater } = await import("#schema/locating/QueriedSchemaLocater.ts");
    return new QueriedSchemaLocater((query, binder, options) => this.varnix.createQueryReader(query, binder, options));
  }
}
