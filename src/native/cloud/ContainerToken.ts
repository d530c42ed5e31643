import { Logger } from "#core/logging/Logger.ts";

export interface ContainerTokenProps {
  /** Gives access; empty for a public container. */
  readonly accessToken?: string;
  /** After how long `tokenFn` is asked for a new token; -1 for never. */
  readonly tokenRefreshSeconds?: number;
  readonly tokenFn?: () => Promise<string>;
  /** Marks what the container logs. */
  readonly logId?: string;
}

/** Tokens usually last an hour. */
const defaultRefreshSeconds = 3000;

/** The token that gives access to a container. It stands in no log. */
export class ContainerToken {
  private readonly props: ContainerTokenProps;
  private text = "";
  private time = 0;
  private refreshing: Promise<void> | undefined;

  constructor(props: ContainerTokenProps) {
    this.props = props;
    if (props.accessToken) this.value = props.accessToken;
  }

  get value(): string {
    return this.text;
  }

  set value(token: string) {
    this.text = token;
    this.time = Date.now();
  }

  /** Returns the token for the next request, a new one when the old one is about to expire. */
  async getFresh(): Promise<string> {
    const { tokenFn, tokenRefreshSeconds = defaultRefreshSeconds } = this.props;
    if (tokenFn && tokenRefreshSeconds >= 0 && Date.now() - this.time > tokenRefreshSeconds * 1000) {
      this.refreshing ??= this.refresh(tokenFn);
      await this.refreshing;
    }
    return this.text;
  }

  private async refresh(tokenFn: () => Promise<string>): Promise<void> {
    try {
      this.value = await tokenFn();
    } catch (error) {
      // The old one may still do.
      Logger.logWarning("VarnixNative.Cloud", "No new token for a container", { logId: this.props.logId, error });
    } finally {
      this.refreshing = undefined;
    }
  }
}
