import { QoEvent } from "#core/events/QoEvent.ts";

/** Brings the messages that the backend pushes. */
export interface RpcPushTransport {
  /** Set by `RpcPushChannel.setup`. */
  onMessage: (channelName: string, content: unknown) => void;
}

type Subscriber = (content: unknown) => void;

const channels = new Map<string, RpcPushChannel>();

/** Messages that the backend sends to the page without having been asked. */
export class RpcPushChannel {
  readonly name: string;
  private readonly received = new QoEvent<Subscriber>();

  private constructor(name: string) {
    this.name = name;
  }

  /** The one channel of this name. */
  static obtain(name: string): RpcPushChannel {
    const channel = channels.get(name) ?? new RpcPushChannel(name);
    channels.set(name, channel);
    return channel;
  }

  /** Delivers the messages of this transport to the subscribers. */
  static setup(transport: RpcPushTransport): void {
    transport.onMessage = (channelName, content) => channels.get(channelName)?.received.raiseEvent(content);
  }

  /** Returns a function that removes it. */
  subscribe(subscriber: Subscriber): () => void {
    return this.received.addListener(subscriber);
  }
}
