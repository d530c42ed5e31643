import type { DependencyKey, DIContainer } from "./DIContainer.ts";

/** The configuration of one dependency. `instanceName` tells several of a kind apart. */
export interface DependencyConfig {
  readonly instanceName?: string;
}

/** Binds what one provider offers for a role, such as the storage of a server. */
export abstract class Dependency<Config extends DependencyConfig = DependencyConfig> {
  /** The role, for example "ServerStorage". */
  abstract readonly dependencyType: string;

  /** Binds the implementation, and all that it needs. */
  abstract register(container: DIContainer, config: Config): void;
}

/** A resolved instance, and the name that it was registered with. */
export interface StrategyInstance<T> {
  readonly instance: T;
  readonly instanceName: string;
}

/** A dependency of which there may be several. None sees the bindings of another. */
export abstract class StrategyDependency<
  Config extends DependencyConfig = DependencyConfig,
> extends Dependency<Config> {
  registerInstance(container: DIContainer, config: Config): void {
    const child = container.createChild();
    this.register(child, config);
    this._registerInstance(container, child, config);
  }

  /** Binds in `container` what others need from `child`. */
  protected abstract _registerInstance(container: DIContainer, child: DIContainer, config: Config): void;
}

/** A dependency whose instances are found by their names. */
export abstract class NamedDependency<
  Config extends DependencyConfig = DependencyConfig,
> extends StrategyDependency<Config> {
  protected bindNamed(container: DIContainer, child: DIContainer, key: DependencyKey, name: string): void {
    container.bind(key, () => child.resolve(key), name);
  }
}
