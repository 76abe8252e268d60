import type { Cloud } from '../Cloud';
import { json, type Route } from '../route';

/** One document for all three environments. Pages fetch it themselves, and those from a file have no origin. */
export const clientConfigRoutes = ({ control }: Cloud, host: string): Route[] =>
  ['client', 'client-test', 'client-dev'].map(name => ({
    host,
    method: 'GET',
    path: `/config/${name}.json`,
    run: () => json(control.clientConfig, { 'access-control-allow-origin': '*' }),
  }));
