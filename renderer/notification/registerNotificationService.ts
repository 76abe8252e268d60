import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { openDir } from '../foundation/page/navigationBus';
import { NotificationService, notificationServiceToken } from './NotificationService';

export function registerNotificationService(
  container: ServiceContainer,
  { platform, store, userScopedStorage }: PageParts,
): void {
  container.register(
    notificationServiceToken,
    () =>
      new NotificationService({
        platform,
        store,
        userScopedStorage,
        navigateToDir: dirKey => openDir({ dirKey }),
      }),
  );
}
