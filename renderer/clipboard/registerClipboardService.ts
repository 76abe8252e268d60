import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { ClipboardService, clipboardServiceToken } from './ClipboardService';

export function registerClipboardService(container: ServiceContainer, { platform }: PageParts): void {
  container.register(clipboardServiceToken, () => new ClipboardService(platform.clipboard));
}
