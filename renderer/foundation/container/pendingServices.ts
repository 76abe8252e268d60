import { DomainError } from '../errors';
import { translate } from '../i18n/i18n';
import { createServiceToken, type ServiceContainer, type ServiceToken } from './ServiceContainer';

export type PendingService = Record<string, (...args: unknown[]) => Promise<unknown>>;

const names = ['VersionService'] as const;

type PendingServiceName = (typeof names)[number];

/** Services whose features are not built yet. A feature brings its own token and takes its name off this list. */
export const pendingTokens = Object.fromEntries(
  names.map(name => [name, createServiceToken<PendingService>(name)]),
) as Record<PendingServiceName, ServiceToken<PendingService>>;

export function registerPendingServices(container: ServiceContainer): void {
  for (const name of names) container.register(pendingTokens[name], () => pendingService(name));
}

/** Stands in for a service. Whatever it is asked for fails with a message that can be shown. */
const pendingService = (name: PendingServiceName): PendingService =>
  new Proxy<PendingService>(
    {},
    {
      get(_target, method) {
        // With a `then` it would be taken for a promise.
        if (method === 'then') return undefined;
        if (method === 'dispose') return () => {};
        return async () => {
          throw new DomainError({
            code: 'app/not_built',
            message: translate('当前模块正在建设中，稍后会在同一工作台视觉体系下开放。'),
            cause: `${name}.${String(method)}`,
          });
        };
      },
    },
  );
