import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';

const sameSites = { strict: 'Strict', lax: 'Lax', no_restriction: 'None' } as const;

/** Lets a page sign a site in that it is about to show. */
export function registerCookieHandlers({
  shell,
  registry,
}: {
  shell: Shell;
  registry: BridgeRegistry;
}): void {
  registry.handle(channels.session.setCookie, (_page, cookie) => {
    const { url, name, value, domain, secure = true, sameSite = 'no_restriction' } = Object(cookie);
    if (!URL.canParse(text(url))) throw new Error('A cookie needs the address of its site');
    return shell.session.setCookie({
      name: text(name),
      value: text(value),
      domain: text(domain),
      path: '/',
      secure: Boolean(secure),
      httpOnly: false,
      sameSite: sameSites[sameSite as keyof typeof sameSites],
    });
  });
}
