import type { Cloud } from '../Cloud';
import type { Route } from '../route';

const texts = ['Success', 'Microsoft Connect Test'];

/** Pages of system vendors. Whoever gets another text is held up by a network that wants a sign-in. */
export const portalRoutes = ({ config }: Cloud): Route[] =>
  config.netdiag.portals.map((address, index) => {
    const { hostname: host, pathname: path } = new URL(address);
    return { host, method: 'GET', path, run: () => ({ body: texts[index] }) };
  });
