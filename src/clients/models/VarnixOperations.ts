/*
 * Lists, reads, updates and creates models on the hub. The four ways of creating differ in
 * address, body and kind, and share one path: post the request, wait until the initialization is
 * finished, then read the model again. Full records get a getCreator method, which follows the
 * creator link through the user operations when it is called. Other operation classes use the same
 * lookup for their own records.
 */
import { type EntityListIterator, EntityListIteratorImpl } from "./EntityListIterator.ts";
import type { Link, NewVarnixRecord, UserRecord, VarnixRecord } from "./hubRecords.ts";
import {
  type AuthorizationParam,
  type OperationOptions,
  OperationsBase,
  PreferReturn,
  type VarnixScopedOperationParams,
} from "./OperationsBase.ts";
import type { UserOperations } from "./UserOperations.ts";
import type { VarnixInitialization } from "./VarnixInitialization.ts";
import type { UrlParameters } from "./VarnixsApiUrlFormatter.ts";

/** A model with what can be asked about it. */
export interface Varnix extends VarnixRecord {
  /** `undefined` when nobody knows. */
  getCreator(): Promise<UserRecord | undefined>;
}

/**
 * The properties differ for each way of creating, while authorization, headers and time limit are
 * common to all.
 */
export interface CreateParams<Props> extends AuthorizationParam {
  readonly varnixProperties: Props;
  /** How long to wait for the model; five minutes unless given. */
  readonly timeOutInMs?: number;
}

/**
 * The outer fields describe the new model; template names the existing one, and optionally the
 * changeset of it, to start from.
 */
export interface TemplateVarnixProps extends NewVarnixRecord {
  readonly template: { readonly varnixId: string; readonly changesetId?: string };
}

/** The changeset is the last one unless given. */
export interface CloneVarnixProps {
  /**
   * The model to copy. It goes into the address and not into the body.
   */
  readonly varnixId: string;
  /**
   * Where the copy is put, sent in the body.
   */
  readonly daxelId: string;
  readonly name?: string;
  readonly description?: string;
  readonly changesetId?: string;
  readonly changesetIndex?: number;
  readonly containersEnabled?: number;
}

/**
 * Takes all that a clone takes, and the one field that only a fork sends.
 */
export interface ForkVarnixProps extends CloneVarnixProps {
  readonly preserveHistory?: boolean;
}

/** Lists, reads, changes and makes shared models. */
export class VarnixOperations extends OperationsBase {
  private readonly users: UserOperations;
  private readonly initialization: VarnixInitialization;

  constructor(options: OperationOptions, users: UserOperations, initialization: VarnixInitialization) {
    super(options);
    this.users = users;
    this.initialization = initialization;
  }

  getMinimalList(
    params: AuthorizationParam & { readonly urlParams?: UrlParameters },
  ): EntityListIterator<Pick<VarnixRecord, "id" | "name">> {
    // Minimal records are passed on unchanged, without getCreator.
    return this.list(params, PreferReturn.Minimal, (varnix) => varnix);
  }

  getRepresentationList(
    params: AuthorizationParam & { readonly urlParams?: UrlParameters },
  ): EntityListIterator<Varnix> {
    // Here withCreator takes only authorization and headers from params, so the query of the list
    // does not get into the request for the creator.
    return this.list(params, PreferReturn.Representation, (varnix) => this.withCreator(varnix, params));
  }

  async getSingle({ varnixId, ...params }: VarnixScopedOperationParams): Promise<Varnix> {
    const url = this.options.urlFormatter.getSingleVarnixUrl({ varnixId });
    const { varnix } = await this.sendGetRequest({ ...params, url });
    return this.withCreator(varnix as VarnixRecord, params);
  }

  async update({
    varnixId,
    varnixProperties: { name, description, extent },
    ...params
  }: VarnixScopedOperationParams & {
    readonly varnixProperties: Partial<Pick<VarnixRecord, "name" | "description" | "extent">>;
  }): Promise<Varnix> {
    const url = this.options.urlFormatter.getSingleVarnixUrl({ varnixId });
    // Only these three can be changed here. Those left undefined are not in the JSON, so { name }
    // alone sends just the name.
    const { varnix } = await this.sendPatchRequest({ ...params, url, body: { name, description, extent } });
    return this.withCreator(varnix as VarnixRecord, params);
  }

  createEmpty({ varnixProperties, ...params }: CreateParams<NewVarnixRecord>): Promise<Varnix> {
    return this.create(params, this.createUrl, getEmptyBody(varnixProperties), "empty");
  }

  createFromTemplate({ varnixProperties, ...params }: CreateParams<TemplateVarnixProps>): Promise<Varnix> {
    // Picks the two fields by name, as getEmptyBody does for the rest, so nothing else of the
    // template object is sent.
    const { varnixId, changesetId } = varnixProperties.template;
    const body = { ...getEmptyBody(varnixProperties), template: { varnixId, changesetId } };
    return this.create(params, this.createUrl, body, "template");
  }

  clone({ varnixProperties, ...params }: CreateParams<CloneVarnixProps>): Promise<Varnix> {
    // The varnixId in the properties is that of the source, so the request goes to "/clone" below
    // the existing model. The id of the copy comes with the answer.
    const url = `${this.options.urlFormatter.getSingleVarnixUrl(varnixProperties)}/clone`;
    return this.create(params, url, getCloneBody(varnixProperties), "clone");
  }

  fork({ varnixProperties, ...params }: CreateParams<ForkVarnixProps>): Promise<Varnix> {
    const url = `${this.options.urlFormatter.getSingleVarnixUrl(varnixProperties)}/fork`;
    // preserveHistory is added here because getCloneBody leaves it out; when undefined it is
    // absent from the JSON.
    const body = { ...getCloneBody(varnixProperties), preserveHistory: varnixProperties.preserveHistory };
    return this.create(params, url, body, "fork");
  }

  /** The user behind a link; nobody without one. */
  async getCreator({
    creatorLink,
    ...params
  }: AuthorizationParam & { readonly creatorLink?: Link | null }): Promise<UserRecord | undefined> {
    // Covers both null and a missing link, so callers can hand over what the record holds without
    // a check.
    if (!creatorLink) return undefined;
    // The link names the model as well as the user, so the caller needs no varnixId. The parsed
    // values come last and win over any of the same name in params.
    return this.users.getSingle({ ...params, ...this.options.urlFormatter.parseUserUrl(creatorLink.href) });
  }

  private get createUrl(): string {
    return this.options.urlFormatter.getCreateVarnixUrl();
  }

  /**
   * The promise settles only after the hub has finished or the wait has failed. Since the POST
   * comes first, a rejection from the wait does not mean that nothing was created.
   */
  private async create(
    { timeOutInMs, ...params }: Omit<CreateParams<never>, "varnixProperties">,
    url: string,
    body: object,
    kind: Parameters<VarnixInitialization["wait"]>[0],
  ): Promise<Varnix> {
    const { varnix } = await this.sendPostRequest({ ...params, url, body });
    // The answer to the POST serves only for the new id, which both following steps need.
    const { id: varnixId } = varnix as VarnixRecord;
    // An undefined timeOutInMs is fine here, as the default in wait then applies.
    await this.initialization.wait(kind, { ...params, varnixId, timeOutInMs });
    // Read only after the wait, so that the caller gets the record of the finished model, with
    // getCreator.
    return this.getSingle({ ...params, varnixId });
  }

  /**
   * Shared by both lists, which differ in how much they ask for and in what convert makes of each
   * record.
   */
  private list<T>(
    { urlParams, ...params }: AuthorizationParam & { readonly urlParams?: UrlParameters },
    preferReturn: PreferReturn,
    convert: (varnix: VarnixRecord) => T,
  ): EntityListIterator<T> {
    // The function runs when the first page is asked for, so making a list sends no request and
    // can't fail because of the hub.
    return new EntityListIteratorImpl(() =>
      this.getEntityCollectionPage({
        ...params,
        url: this.options.urlFormatter.getVarnixListUrl({ urlParams }),
        preferReturn,
        entityCollectionAccessor: ({ varnixs }) => (varnixs as readonly VarnixRecord[]).map(convert),
      }),
    );
  }

  private withCreator(varnix: VarnixRecord, { authorization, headers }: AuthorizationParam): Varnix {
    // Taken out of params by name, because callers may pass an object with more in it, such as
    // urlParams.
    const creatorLink = varnix._links?.creator;
    return { ...varnix, getCreator: () => this.getCreator({ authorization, headers, creatorLink }) };
  }
}

/** Only what the hub knows: callers may pass larger records. */
function getEmptyBody(props: NewVarnixRecord): object {
  // A new field of NewVarnixRecord must be added to both lines, or it is silently not sent. Used
  // for empty models and for those from a template.
  const { daxelId, name, description, extent, containersEnabled, creationMode, geographicCoordinateSystem } = props;
  return { daxelId, name, description, extent, containersEnabled, creationMode, geographicCoordinateSystem };
}

/**
 * Has no varnixId, since that is in the address. When neither changesetId nor changesetIndex is
 * given, both are missing from the JSON.
 */
function getCloneBody(props: CloneVarnixProps): object {
  const { daxelId, name, description, changesetId, changesetIndex, containersEnabled } = props;
  return { daxelId, name, description, changesetId, changesetIndex, containersEnabled };
}
