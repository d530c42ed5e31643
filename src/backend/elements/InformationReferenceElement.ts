import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Element } from "./Element.ts";

/** Information, as opposed to things in the world. */
export class InformationContentElement extends Element {
  static override readonly className: string = "InformationContentElement";
}

/** Points at what is kept elsewhere. */
export class InformationReferenceElement extends InformationContentElement {
  static override readonly className: string = "InformationReferenceElement";
}

export class LinkElement extends InformationReferenceElement {
  static override readonly className: string = "LinkElement";

  /** The code of a link within the model that holds it. */
  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.linkElement, scopeModelId, codeValue);
  }
}

export interface UrlLinkProps extends ElementProps {
  url?: string;
  description?: string;
}

export class UrlLink extends LinkElement {
  static override readonly className: string = "UrlLink";
  declare url?: string;
  declare description?: string;
}

export interface RepositoryLinkProps extends UrlLinkProps {
  repositoryGuid?: GuidString;
  format?: string;
}

/** Points at the document or database that elements come from. */
export class RepositoryLink extends UrlLink {
  static override readonly className: string = "RepositoryLink";
  repositoryGuid?: GuidString;
  format?: string;

  constructor(props: RepositoryLinkProps, varnix: VarnixDb) {
    super(props, varnix);
    this.repositoryGuid = props.repositoryGuid;
    this.format = props.format;
  }

  override toJSON(): RepositoryLinkProps {
    const { repositoryGuid, format } = this;
    const props: RepositoryLinkProps = super.toJSON();
    if (repositoryGuid !== undefined) props.repositoryGuid = repositoryGuid;
    if (format !== undefined) props.format = format;
    return props;
  }
}

/** Points at what a model is brought up to date from. */
export class SynchronizationConfigLink extends UrlLink {
  static override readonly className: string = "SynchronizationConfigLink";
  /** ISO time. */
  declare lastSuccessfulRun?: string;
}
