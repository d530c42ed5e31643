import { once } from "node:events";
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import { setTimeout } from "node:timers/promises";
import { LogCategory } from "#common/host/LogCategory.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { UtilityProcess } from "#shell/UtilityProcess.ts";

/** The longest pause before services that have failed are started again. */
const maxWaitMs = 10_000;

export interface LocalServicesProps {
  /** Starts the process, which sends a message once it is ready. `origin` is the address at which it is asked. */
  start(origin: string): UtilityProcess;
  /** The process starts no earlier than that. Requests wait for it. */
  readonly mayStart?: Promise<unknown>;
}

/**
 * The services that stand in for the cloud on this machine, in a process of their own that starts with the first request
 * and again when it ends. This process keeps their port and hands each connection on: nobody else can ever answer there,
 * and requests wait while the services start.
 */
export class LocalServices {
  /** Raised with each new process, before it can say anything. */
  static readonly onNewConnection = new QoEvent<(connection: UtilityProcess) => void>();

  readonly origin: string;
  private readonly props: LocalServicesProps;
  private readonly server: Server;
  private process: UtilityProcess | undefined;
  private starting: Promise<void> | undefined;
  private readonly waiting: Socket[] = [];
  /** How many processes in a row have ended before they were ready. */
  private failures = 0;

  private constructor(server: Server, props: LocalServicesProps) {
    this.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    this.server = server;
    this.props = props;
  }

  static async listen(props: LocalServicesProps): Promise<LocalServices> {
    const server = createServer({ pauseOnConnect: true });
    await once(server.listen(0, "127.0.0.1"), "listening");
    // Alone it keeps no process from ending.
    server.unref();
    const services = new LocalServices(server, props);
    server.on("connection", (socket) => services.accept(socket));
    return services;
  }

  /** False while they can't be started. */
  get isAvailable(): boolean {
    return this.failures < 3;
  }

  /** Ends them for good. */
  close(): void {
    this.server.close();
    for (const socket of this.waiting.splice(0)) socket.destroy();
    this.process?.kill();
  }

  private accept(socket: Socket): void {
    // One that is waiting may be given up.
    socket.on("error", () => socket.destroy());
    if (this.process) {
      this.process.adoptConnection(socket);
      return;
    }
    this.waiting.push(socket);
    this.starting ??= this.startProcess().finally(() => {
      this.starting = undefined;
    });
  }

  private async startProcess(): Promise<void> {
    await this.props.mayStart;
    if (this.failures > 0) await setTimeout(Math.min(250 * 2 ** this.failures, maxWaitMs), undefined, { ref: false });
    if (!this.server.listening) return;
    const connection = this.props.start(this.origin);
    this.process = connection;
    LocalServices.onNewConnection.raiseEvent(connection);
    this.failures++;
    connection.onMessage.addOnce(() => {
      this.failures = 0;
    });
    connection.onExit.addOnce((code) => {
      this.process = undefined;
      if (this.server.listening) Logger.logWarning(LogCategory.Root, "The local services have ended", { code });
    });
    Logger.logInfo(LogCategory.Root, "Local services started", { pid: connection.pid });
    for (const socket of this.waiting.splice(0)) connection.adoptConnection(socket);
  }
}
