import { useEffect, useMemo, useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { askForRow } from '../fileList/rows/wantedRow';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { useIsActivePage } from '../foundation/page/activePage';
import { usePlatform } from '../foundation/platform/usePlatform';
import { attempt } from '../kit/message/attempt';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { nativeOpenServiceToken } from '../transfer/nativeEdit/NativeOpenService';
import { filmPlayerToken } from './FilmPlayer';
import { PreviewContainer } from './PreviewContainer';
import type { GuideDownloadProps } from './PreviewGuide';
import { type PreviewResult, previewFile } from './previewFile';
import { previewTypeOf } from './previewTypeOf';
import { watchFocus } from './watchFocus';
import { withWaitingPointer } from './withWaitingPointer';

/** In milliseconds; a second click so soon is a part of the first. */
const oneClick = 500;

interface Shown {
  result: PreviewResult;
  pictures: readonly DiskItem[];
}

interface PreviewOptions extends Pick<GuideDownloadProps, 'onDownload'> {
  /** The folder that the page shows, where it shows one after the other. */
  place?: string;
}

/** Lets a page show files. It draws `preview`. */
export function usePreview({ onDownload, place }: PreviewOptions = {}) {
  const previewService = useService(diskPreviewServiceToken);
  const nativeOpen = useService(nativeOpenServiceToken);
  const films = useService(filmPlayerToken);
  const platform = usePlatform();
  const { inBrowser } = useOpenAddress();
  const find = useMemo(
    () => (item: DiskItem) =>
      previewFile(item, {
        previewService,
        nativeOpen,
        playFilm: film => void withWaitingPointer(films.play(film)),
        platform,
      }),
    [previewService, nativeOpen, films, platform],
  );
  const finding = useAsyncAction(find, { trackState: false });
  const last = useRef({ key: '', time: 0 });
  const [shown, setShown] = useState<Shown>();
  const lastSeen = useRef<string>(undefined);
  /** Some pages go on behind the one that is shown. */
  const isActive = useRef(true);
  isActive.current = useIsActivePage();
  const openPlace = useRef(place);
  openPlace.current = place;
  // By now the row of the file that was opened has the focus again. Somebody may have leafed on from there.
  useEffect(() => {
    if (!shown && lastSeen.current) askForRow(lastSeen.current);
    lastSeen.current = undefined;
  }, [shown]);

  const show = async (result: PreviewResult, siblings: () => readonly DiskItem[], isAwaited: boolean) => {
    const { type } = result;
    if (type === 'office') await inBrowser(result.previewUrl, translate('没有可以打开此文件的程序'));
    else if (type === 'valdrenDoc') await inBrowser(result.previewUrl);
    else if (type !== 'nativeOpen' && isAwaited)
      setShown({ result, pictures: picturesAround(result, siblings) });
  };

  return {
    /**
     * Opens a file, or tells why it can't be opened. Among its siblings, in the order of the page, are the pictures that
     * come before and after it.
     */
    async previewFile(item: DiskItem, siblings: () => readonly DiskItem[] = () => [item]): Promise<boolean> {
      const now = { key: item.key, time: Date.now() };
      if (last.current.key === now.key && now.time - last.current.time < oneClick) return false;
      last.current = now;
      const isBusyElsewhere = watchFocus();
      return attempt(async () => {
        const found = finding.runOrThrow(item);
        // The row of a file that an application gets shows how far that is.
        const result = await (nativeOpen.shouldOpenLocally(item) ? found : withWaitingPointer(found));
        const isHere = isActive.current && openPlace.current === place;
        const isAwaited = last.current === now && isHere && !isBusyElsewhere();
        if (result) await show(result, siblings, isAwaited);
      });
    },
    /** Whoever clicks on a film may be about to open it. */
    prelaunchPlayer(item: DiskItem): void {
      if (previewTypeOf(item) === 'video') void platform.player.prelaunch();
    },
    preview: shown && (
      <PreviewContainer
        previewResult={shown.result}
        pictures={shown.pictures}
        onDownload={onDownload}
        onClose={({ key }) => {
          last.current = { key: '', time: 0 };
          lastSeen.current = key;
          setShown(undefined);
        }}
      />
    ),
  };
}

function picturesAround({ type, item }: PreviewResult, siblings: () => readonly DiskItem[]) {
  if (type !== 'image') return [];
  const pictures = siblings().filter(each => previewTypeOf(each) === 'image');
  // The list may have changed meanwhile.
  return pictures.some(({ key }) => key === item.key) ? pictures : [item];
}
