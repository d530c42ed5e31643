import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { connectErrorLog } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { toLogText } from "#core/json/toLogText.ts";
import { LogLevel } from "./LogLevel.ts";

/** Takes the records of one level. `Logger.getMetaData` gives the object that the metadata represents. */
export type LogFunction = (category: string, message: string, metaData?: LoggingMetaData) => void;

/** The levels of a process, as configuration files give them. */
export interface LoggerLevelsConfig {
  readonly defaultLevel?: string;
  /** A later entry for the same category wins. */
  readonly categoryLevels?: readonly { readonly category: string; readonly logLevel: string }[];
}

/**
 * The one logger of a process. It writes nothing itself: it decides by category and level which records reach the
 * output functions that the process installs, and until then does nothing.
 *
 * Categories are dotted (`Root.Update`); one without a level of its own has that of its nearest parent.
 */
export class Logger {
  /** Adds the call stack to the messages of logged errors. */
  static logExceptionCallstacks = false;

  private static errorOutput: LogFunction | undefined;
  private static warningOutput: LogFunction | undefined;
  private static infoOutput: LogFunction | undefined;
  private static traceOutput: LogFunction | undefined;

  private static defaultLevel: LogLevel | undefined;
  private static readonly levels = new Map<string, LogLevel>();
  /** Of those of one category, the last one counts. */
  private static overrides: readonly { readonly category: string; readonly level: LogLevel }[] = [];
  /** The levels that categories turned out to have, until a level changes. */
  private static readonly resolved = new Map<string, LogLevel | undefined>();
  /** The lowest level that any category lets through: what lies below it is dropped at once. */
  private static lowestLevel: LogLevel = LogLevel.Trace;

  private static readonly staticMetaData = new Map<string, LoggingMetaData>();
  private static levelChanged: QoEvent | undefined;

  private constructor() {}

  /** Installs the output functions. The records of a level without one are dropped. */
  static initialize(
    logError?: LogFunction,
    logWarning?: LogFunction,
    logInfo?: LogFunction,
    logTrace?: LogFunction,
  ): void {
    Logger.errorOutput = logError;
    Logger.warningOutput = logWarning;
    Logger.infoOutput = logInfo;
    Logger.traceOutput = logTrace;
  }

  static initializeToConsole(): void {
    const line = (level: string, category: string, message: string, metaData: LoggingMetaData) =>
      `${level} | ${category} | ${message} ${Logger.stringifyMetaData(metaData)}`;
    Logger.initialize(
      (category, message, metaData) => console.error(line("Error", category, message, metaData)),
      (category, message, metaData) => console.warn(line("Warning", category, message, metaData)),
      (category, message, metaData) => console.info(line("Info", category, message, metaData)),
      (category, message, metaData) => console.log(line("Trace", category, message, metaData)),
    );
  }

  /** Writes a text, or whatever a `catch` received. An error that combines several gets a record for each. */
  static logError(category: string, messageOrError: unknown, metaData?: LoggingMetaData): void {
    const output = Logger.errorOutput;
    if (!output || !Logger.isEnabled(category, LogLevel.Error)) return;
    if (typeof messageOrError === "string") {
      output(category, messageOrError, metaData);
    } else if (messageOrError instanceof AggregateError && messageOrError.errors.length > 0) {
      for (const error of messageOrError.errors) Logger.writeError(output, category, error, metaData);
    } else {
      Logger.writeError(output, category, messageOrError, metaData);
    }
  }

  static logWarning(category: string, message: string, metaData?: LoggingMetaData): void {
    if (LogLevel.Warning < Logger.lowestLevel) return;
    if (Logger.warningOutput && Logger.isEnabled(category, LogLevel.Warning))
      Logger.warningOutput(category, message, metaData);
  }

  static logInfo(category: string, message: string, metaData?: LoggingMetaData): void {
    if (LogLevel.Info < Logger.lowestLevel) return;
    if (Logger.infoOutput && Logger.isEnabled(category, LogLevel.Info)) Logger.infoOutput(category, message, metaData);
  }

  static logTrace(category: string, message: string, metaData?: LoggingMetaData): void {
    if (LogLevel.Trace < Logger.lowestLevel) return;
    if (Logger.traceOutput && Logger.isEnabled(category, LogLevel.Trace))
      Logger.traceOutput(category, message, metaData);
  }

  /** The older form of `logError`. */
  static logException(category: string, error: unknown, log: LogFunction = Logger.logError): void {
    log(category, Logger.getExceptionMessage(error), () =>
      CorvaneError.isError(error) ? getStatusErrorMetaData(error) : { ...Object(error) },
    );
  }

  /** Raised after every change of a level. */
  static get onLogLevelChanged(): QoEvent {
    Logger.levelChanged ??= new QoEvent();
    return Logger.levelChanged;
  }

  /** The level of categories that have none, nor a parent with one. */
  static get minLevel(): LogLevel | undefined {
    return Logger.defaultLevel;
  }

  /** The levels set for single categories. */
  static get categoryFilter(): Readonly<Record<string, LogLevel>> {
    return Object.fromEntries(Logger.levels);
  }

  /** Whether records of this level are written. Without any level set, all are. */
  static isEnabled(category: string, level: LogLevel): boolean {
    if (level < Logger.lowestLevel) return false;
    return level >= (Logger.getLevel(category) ?? LogLevel.Trace);
  }

  /** The lowest level that the category lets through: its own, else its nearest parent's, else the default. */
  static getLevel(category: string): LogLevel | undefined {
    const known = Logger.resolved.get(category);
    if (known !== undefined) return known;
    let level = Logger.overrides.findLast((other) => other.category === category)?.level ?? Logger.levels.get(category);
    if (level === undefined) {
      const dot = category.lastIndexOf(".");
      level = dot < 0 ? Logger.defaultLevel : Logger.getLevel(category.slice(0, dot));
    }
    Logger.resolved.set(category, level);
    return level;
  }

  static setLevel(category: string, level: LogLevel): void {
    Logger.levels.set(category, level);
    Logger.updateLevels();
  }

  /** Sets a level for a while. Returns a function that takes it back: the category then has the level that it has without. */
  static overrideLevel(category: string, level: LogLevel): () => void {
    const override = { category, level };
    Logger.overrides = [...Logger.overrides, override];
    Logger.updateLevels();
    return () => {
      Logger.overrides = Logger.overrides.filter((other) => other !== override);
      Logger.updateLevels();
    };
  }

  static setLevelDefault(level: LogLevel): void {
    Logger.defaultLevel = level;
    Logger.updateLevels();
  }

  /** The level that a configuration file names, in either case. An unknown name switches logging off. */
  static parseLogLevel(text: string): LogLevel {
    switch (text.toUpperCase()) {
      case "EXCEPTION":
      case "FATAL":
      case "ERROR":
        return LogLevel.Error;
      case "WARNING":
        return LogLevel.Warning;
      case "INFO":
        return LogLevel.Info;
      case "TRACE":
      case "DEBUG":
        return LogLevel.Trace;
      default:
        return LogLevel.None;
    }
  }

  /** Sets the levels of a configuration record. A malformed one throws and changes nothing. */
  static configureLevels(config: unknown): void {
    Logger.validateProps(config);
    if (config.defaultLevel !== undefined) Logger.setLevelDefault(Logger.parseLogLevel(config.defaultLevel));
    for (const { category, logLevel } of config.categoryLevels ?? [])
      Logger.setLevel(category, Logger.parseLogLevel(logLevel));
  }

  static validateProps(config: unknown): asserts config is LoggerLevelsConfig {
    if (!isRecord(config)) throw new TypeError(`Log levels must be an object, not ${toLogText(config)}`);
    const { defaultLevel, categoryLevels } = config;
    if (defaultLevel !== undefined && typeof defaultLevel !== "string")
      throw new TypeError(`"defaultLevel" must be a text, not ${toLogText(defaultLevel)}`);
    if (categoryLevels === undefined) return;
    if (!Array.isArray(categoryLevels))
      throw new TypeError(`"categoryLevels" must be a list, not ${toLogText(categoryLevels)}`);
    for (const entry of categoryLevels)
      if (!isRecord(entry) || typeof entry.category !== "string" || typeof entry.logLevel !== "string")
        throw new TypeError(
          `A category's level must be { "category": text, "logLevel": text }, not ${toLogText(entry)}`,
        );
  }

  /** Adds metadata to every record, under a name that `removeStaticMetaData` takes. */
  static setStaticMetaData(name: string, metaData: LoggingMetaData): void {
    Logger.staticMetaData.set(name, metaData);
  }

  static removeStaticMetaData(name: string): void {
    Logger.staticMetaData.delete(name);
  }

  /** A record's own metadata merged over the static metadata. */
  static getMetaData(metaData?: LoggingMetaData): object {
    const merged = {};
    for (const common of Logger.staticMetaData.values()) Object.assign(merged, CorvaneError.getMetaData(common));
    return Object.assign(merged, CorvaneError.getMetaData(metaData));
  }

  /** The merged metadata as JSON text; empty when there is none. */
  static stringifyMetaData(metaData?: LoggingMetaData): string {
    const merged = Logger.getMetaData(metaData);
    return Object.keys(merged).length > 0 ? toLogText(merged) : "";
  }

  static getExceptionMessage(error: unknown): string {
    if (error === undefined) return "Error: error is undefined.";
    if (error === null) return "Error: error is null.";
    const message = CorvaneError.getErrorMessage(error);
    const stack = Logger.logExceptionCallstacks ? CorvaneError.getErrorStack(error) : undefined;
    return stack ? `${message}\n${stack}` : message;
  }

  /** An error's class, cause and own members, with `metaData` merged over them. */
  static getExceptionMetaData(error: unknown, metaData?: LoggingMetaData): () => object {
    return () => ({ ...describeError(error), ...Object(error), ...CorvaneError.getMetaData(metaData) });
  }

  private static writeError(output: LogFunction, category: string, error: unknown, metaData?: LoggingMetaData): void {
    const details = CorvaneError.isError(error)
      ? () => ({ ...getStatusErrorMetaData(error), ...CorvaneError.getMetaData(metaData) })
      : Logger.getExceptionMetaData(error, metaData);
    output(category, Logger.getExceptionMessage(error), details);
  }

  private static updateLevels(): void {
    Logger.resolved.clear();
    let lowest = Logger.defaultLevel ?? LogLevel.Trace;
    for (const level of Logger.levels.values()) if (level < lowest) lowest = level;
    for (const { level } of Logger.overrides) if (level < lowest) lowest = level;
    Logger.lowestLevel = lowest;
    Logger.levelChanged?.raiseEvent();
  }
}

connectErrorLog((error) => Logger.logError("unhandled", error));

function getStatusErrorMetaData(error: unknown): object {
  return { ...CorvaneError.getErrorMetadata(error), ...describeError(error) };
}

function describeError(error: unknown): object {
  const cause = error instanceof Error ? error.cause : undefined;
  return { exceptionType: getClassName(error), ...(cause !== undefined && { cause }) };
}

function getClassName(value: unknown): string {
  const name: unknown = value === undefined || value === null ? undefined : Object(value).constructor?.name;
  return typeof name === "string" && name !== "" ? name : "<Unknown>";
}
