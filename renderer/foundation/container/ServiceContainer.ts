/** Names a service for those who register it and those who use it. Two tokens are never the same. */
export interface ServiceToken<Service> {
  readonly key: symbol;
  readonly description: string;
  /** Only for the compiler. */
  readonly service?: Service;
}

export function createServiceToken<Service>(description: string): ServiceToken<Service> {
  return { key: Symbol(description), description };
}

export type ServiceFactory<Service> = (container: ServiceContainer) => Service;

interface Registration {
  factory: ServiceFactory<unknown>;
  instance?: unknown;
}

/** Makes each of a page's services once, when somebody first asks for it. */
export class ServiceContainer {
  private readonly registrations = new Map<symbol, Registration>();
  /** The services whose factories are running, from the outermost in. */
  private readonly making: ServiceToken<unknown>[] = [];

  register<Service>(token: ServiceToken<Service>, factory: ServiceFactory<Service>): void {
    if (this.has(token)) throw new Error(`ServiceContainer: token "${token.description}" 已经注册。`);
    this.override(token, factory);
  }

  /** Whatever was registered or made before is forgotten. */
  override<Service>(token: ServiceToken<Service>, factory: ServiceFactory<Service>): void {
    this.registrations.set(token.key, { factory });
  }

  has(token: ServiceToken<unknown>): boolean {
    return this.registrations.has(token.key);
  }

  resolve<Service>(token: ServiceToken<Service>): Service {
    const registration = this.registrations.get(token.key);
    if (!registration) throw new Error(`ServiceContainer: token "${token.description}" 未注册。`);
    registration.instance ??= this.make(token, registration.factory);
    return registration.instance as Service;
  }

  /** Lets go of all services. The next use makes new ones. */
  async resetInstances(): Promise<void> {
    await Promise.all(Array.from(this.registrations.values(), disposeInstance));
  }

  async dispose(): Promise<void> {
    await this.resetInstances();
    this.registrations.clear();
  }

  private make(token: ServiceToken<unknown>, factory: ServiceFactory<unknown>): unknown {
    if (this.making.includes(token)) {
      const chain = [...this.making, token].map(({ description }) => `"${description}"`).join(' → ');
      throw new Error(`ServiceContainer: 循环依赖 ${chain}。`);
    }
    this.making.push(token);
    try {
      return factory(this);
    } finally {
      this.making.pop();
    }
  }
}

async function disposeInstance(registration: Registration): Promise<void> {
  const instance = registration.instance as { dispose?(): unknown } | undefined;
  registration.instance = undefined;
  try {
    await instance?.dispose?.();
  } catch (error) {
    console.error('[ServiceContainer] dispose failed:', error);
  }
}

export const createServiceContainer = () => new ServiceContainer();
