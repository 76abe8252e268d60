import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';

/** The pointer tells that the film is on its way. */
export async function followFilm(playPromise: Promise<void>): Promise<void> {
  const { style } = document.documentElement;
  style.cursor = 'wait';
  await attempt(
    () => playPromise,
    reason => translate('视频播放失败：{{message}}', { message: reason || translate('未知错误') }),
  );
  style.cursor = '';
}
