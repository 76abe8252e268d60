import { defaultCloudPort, makeConfig } from '../common/config';
import { PortTakenError, startCloud } from './server';
import { pictureRoutes } from './web/pictures';
import { siteRoutes } from './web/sites';

try {
  const wanted = Number(process.env.VD_CLOUD_PORT ?? defaultCloudPort);
  const { port } = await startCloud([...siteRoutes, ...pictureRoutes], wanted, console.log);
  console.log(`cloud ready ${makeConfig(port).siteAddress}`);
} catch (error) {
  if (!(error instanceof PortTakenError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
