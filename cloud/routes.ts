import type { Cloud } from './Cloud';
import { commandRoute } from './commands/commandRoute';
import type { Route } from './route';
import { collectPageRoutes } from './visitors/collectPages';
import { sharePageRoutes } from './visitors/sharePages';
import { socialSpaceRoute } from './visitors/socialSpacePage';
import { clientConfigRoutes } from './web/clientConfig';
import { cloudPlayRoute } from './web/cloudPlay';
import { decompressRoutes } from './web/decompress';
import { documentRoutes } from './web/documents';
import { downloadRoutes } from './web/downloads';
import { feedbackRoutes } from './web/feedback';
import { jumpRoutes } from './web/jump';
import { membershipRoutes } from './web/membership';
import { onlineDocumentRoutes } from './web/onlineDocuments';
import { pictureRoutes } from './web/pictures';
import { plainPageRoutes } from './web/plainPages';
import { providerRoutes } from './web/providerPages';
import { signInRoutes } from './web/signIn';
import { staticRoutes } from './web/staticFiles';
import { thumbRoute } from './web/thumbs';
import { uploadRoutes } from './web/transfer';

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
    ...pictureRoutes(cloud, site),
    ...providerRoutes(cloud),
    ...signInRoutes(cloud),
    ...jumpRoutes(cloud, site),
    ...membershipRoutes(cloud, site),
    ...feedbackRoutes(cloud, site),
    ...clientConfigRoutes(cloud, site),
    ...onlineDocumentRoutes(cloud, site),
    ...sharePageRoutes(cloud, site),
    ...collectPageRoutes(cloud, site),
    socialSpaceRoute(cloud),
    ...plainPageRoutes(cloud),
  ];
}
