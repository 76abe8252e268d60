import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import type { PlayerAnswer, PlayerEvent } from '../../common/playVideo';
import { textOfError } from '../../common/textOfError';
import type { Stop } from '../../shell/signal';
import type { ShellPage } from '../../shell/types';
import { record } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { stopAll } from '../bridge/stopAll';
import { createMainLogger } from '../log/logger';
import { isTrustedPlayerUrl } from './isTrustedPlayerUrl';
import type { NativePlayer } from './NativePlayer';
import { PlayerFailure } from './PlayerFailure';

const log = createMainLogger('player-handler');

interface PlayerHandlerNeeds {
  registry: BridgeRegistry;
  player: NativePlayer;
  browser: { open(url: string): void };
  config: Config;
}

/** Serves the external video player. The page that has last played a film hears what becomes of it. */
export function registerPlayerHandlers({ registry, player, browser, config }: PlayerHandlerNeeds): Stop {
  let unbind: Stop = () => {};
  const bindPlayerEvents = (page: ShellPage) => {
    unbind();
    const push = (event: PlayerEvent) => registry.push(page, channels.player.eventBroadcast, event);
    unbind = stopAll([
      player.idle.on(() => push({ type: 'idle' })),
      player.failed.on(({ message, code }) => push({ type: 'error', data: message, code })),
      player.urlWanted.on(url => {
        if (isTrustedPlayerUrl(url, config)) browser.open(url);
        else log.warn('openUrl 被拦截（非可信 https 域名）:', url);
      }),
    ]);
  };

  return stopAll([
    registry.handle(channels.player.play, (page, film) =>
      answer('play failed:', async () => {
        log.info('play request:', record(film).filename || '(unknown)');
        await player.play(film);
        bindPlayerEvents(page);
      }),
    ),
    registry.handle(channels.player.close, () => answer('close failed:', () => player.close())),
    registry.handle(channels.player.prelaunch, () =>
      answer('prelaunch failed (播放器将在 play 时重试启动):', () => player.prelaunch()),
    ),
    () => unbind(),
  ]);
}

async function answer(complaint: string, work: () => Promise<void>): Promise<PlayerAnswer> {
  try {
    await work();
    return { success: true };
  } catch (error) {
    log.warn(complaint, error);
    const message = textOfError(error);
    return { success: false, error: message, ...(error instanceof PlayerFailure && { code: error.code }) };
  }
}
