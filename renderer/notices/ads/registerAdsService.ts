import { readCookie } from '../../foundation/account/signInCookies';
import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { AdsApi } from './AdsApi';
import { AdsService, adsServiceToken } from './AdsService';
import { adsIdentityOf } from './adsIdentity';

export function registerAdsService(container: ServiceContainer, { platform, store }: PageParts): void {
  container.register(
    adsServiceToken,
    () =>
      new AdsService({
        api: new AdsApi(container.resolve(requestServiceToken)),
        getIdentity: () =>
          adsIdentityOf({
            uin: store.getState().auth.uin,
            readCookie,
            getCredential: () => platform.auth.getCredential(),
          }),
      }),
  );
}
