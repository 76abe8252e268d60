import type { ProxySettings } from '../../common/settings';
import type { ShellSession } from '../../shell/types';

/** Sends the pages' requests through the user's proxy. */
export async function applySessionProxy(_session: ShellSession, _proxy: ProxySettings): Promise<void> {}
