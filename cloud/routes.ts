import { cleanUpRoutes } from './accounts/cleanUp';
import { jumpRoutes } from './accounts/jump';
import { membershipRoutes } from './accounts/membership';
import { providerRoutes } from './accounts/providerPages';
import { signInRoutes } from './accounts/signIn';
import { unfreezeRoutes } from './accounts/unfreeze';
import type { Cloud } from './Cloud';
import { collectorRoutes } from './collectors/collectorRoutes';
import { reportsPageRoutes } from './collectors/reportsPage';
import { commandRoute } from './commands/commandRoute';
import { cloudPlayRoute } from './contents/cloudPlay';
import { decompressRoutes } from './contents/decompress';
import { documentRoutes } from './contents/documents';
import { downloadRoutes } from './contents/downloads';
import { notePictureRoute } from './contents/notePictures';
import { onlineDocumentRoutes } from './contents/onlineDocuments';
import { pictureRoutes } from './contents/pictures';
import { thumbRoute } from './contents/thumbs';
import { uploadRoutes } from './contents/transfer';
import { portalRoutes } from './outside/portalPages';
import { speedServerRoutes } from './outside/speedServers';
import type { Route } from './route';
import { updateRoutes } from './updates/updateRoutes';
import { collectPageRoutes } from './visitors/collectPages';
import { sharePageRoutes } from './visitors/sharePages';
import { socialSpaceRoute } from './visitors/socialSpacePage';
import { clientConfigRoutes } from './web/clientConfig';
import { feedbackRoutes } from './web/feedback';
import { plainPageRoutes } from './web/plainPages';
import { promotionRoutes } from './web/promotions';
import { staticRoutes } from './web/staticFiles';

export function routesOf(cloud: Cloud): Route[] {
  const site = new URL(cloud.config.siteAddress).hostname;
  return [
    commandRoute(cloud, site),
    ...downloadRoutes(cloud, site),
    ...documentRoutes(cloud, site),
    ...staticRoutes(cloud, site),
    ...uploadRoutes(cloud),
    cloudPlayRoute(cloud, site),
    ...decompressRoutes(cloud, site),
    thumbRoute(cloud),
    notePictureRoute(cloud),
    ...pictureRoutes(cloud, site),
    ...providerRoutes(cloud),
    ...signInRoutes(cloud),
    ...jumpRoutes(cloud, site),
    ...membershipRoutes(cloud, site),
    ...cleanUpRoutes(cloud, site),
    ...unfreezeRoutes(cloud, site),
    ...promotionRoutes(cloud, site),
    ...feedbackRoutes(cloud, site),
    ...clientConfigRoutes(cloud, site),
    ...onlineDocumentRoutes(cloud, site),
    ...sharePageRoutes(cloud, site),
    ...collectPageRoutes(cloud, site),
    socialSpaceRoute(cloud),
    ...portalRoutes(cloud),
    ...speedServerRoutes(cloud),
    ...updateRoutes(cloud, site),
    ...collectorRoutes(cloud),
    ...reportsPageRoutes(cloud, site),
    ...plainPageRoutes(cloud),
  ];
}
