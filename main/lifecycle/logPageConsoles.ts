import type { ShellApp } from '../../shell/types';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('main');

/** For development: what pages print, and what goes wrong with them, stands in the host's log. */
export function logPageConsoles(app: ShellApp): void {
  app.pageCreated.on(page => {
    const tag = `[renderer:${page.id}]`;
    page.console.on(({ level, message, source, line }) => {
      const text = `${tag} ${message} (${source}:${line})`;
      if (level >= 2) log.error(text);
      else log.info(text);
    });
    page.loadFailed.on(({ code, description, url }) =>
      log.error(`${tag} did-fail-load ${code} ${description} ${url}`),
    );
  });
  app.pageGone.on((page, reason, exitCode) =>
    log.error(`[renderer:${page.id}] render-process-gone ${reason} ${exitCode ?? ''}`),
  );
}
