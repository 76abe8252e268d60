import { createContext, type PropsWithChildren, useContext, useMemo } from 'react';
import type { ServiceContainer, ServiceToken } from './ServiceContainer';

export const ServiceContainerContext = createContext<ServiceContainer | undefined>(undefined);

export function ServiceContainerProvider(props: PropsWithChildren<{ container: ServiceContainer }>) {
  return <ServiceContainerContext value={props.container}>{props.children}</ServiceContainerContext>;
}

export function useService<Service>(token: ServiceToken<Service>): Service {
  const container = useContext(ServiceContainerContext);
  if (!container) {
    throw new Error(`useService("${token.description}"): 必须在 <ServiceContainerProvider> 内部使用。`);
  }
  return useMemo(() => container.resolve(token), [container, token]);
}
