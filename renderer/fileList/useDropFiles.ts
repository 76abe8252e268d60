import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { DroppedFile } from '../../bridge/page/dragDrop';
import { translate } from '../foundation/i18n/i18n';
import { useIsActivePage } from '../foundation/page/activePage';
import { isPageCovered } from '../foundation/page/blockingOverlay';
import { usePlatform } from '../foundation/platform/usePlatform';
import { showFailure } from '../kit/message/feedbackToast';

const crossings = ['dragenter', 'dragleave'] as const;

/**
 * Takes local files and folders that are dropped anywhere in the window while the page is the one on screen and no
 * dialog covers it. Answers whether some are being dragged over it. `targetNow` says what lies below the pointer.
 */
export function useDropFiles<Target>(
  onDrop: ((paths: string[], target?: Target) => void) | undefined,
  targetNow?: () => Target | undefined,
): boolean {
  const { dragdrop } = usePlatform();
  const isActive = useIsActivePage() && onDrop !== undefined;
  const [isDragging, setDragging] = useState(false);
  /** Made while the files are over the page: by the time their paths are known, it may show another folder. */
  const taker = useRef<(paths: string[]) => void>(undefined);
  const aim = useEffectEvent(() => {
    const target = targetNow?.();
    taker.current = isPageCovered() ? undefined : paths => onDrop?.(paths, target);
  });

  useEffect(() => {
    if (!isActive) return;
    const take = (files: DroppedFile[]) => {
      const paths = files.map(({ path }) => path).filter(Boolean);
      if (paths.length) taker.current?.(paths);
    };
    // The last movement may have entered a folder: `dragover` tells only of the next one. What was left comes after that.
    const follow = () => aim();
    for (const type of crossings) document.addEventListener(type, follow);
    const stops = [
      () => {
        for (const type of crossings) document.removeEventListener(type, follow);
      },
      dragdrop.onDragEnter(() => setDragging(!isPageCovered())),
      // Without a listener here the window would refuse the drop.
      dragdrop.onDragOver(() => aim()),
      dragdrop.onDragLeave(() => setDragging(false)),
      dragdrop.onDrop(files => {
        setDragging(false);
        if (taker.current) take(files);
        else if (files.length) showFailure(translate('请先关闭对话框，再拖入文件'));
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      setDragging(false);
    };
  }, [isActive, dragdrop]);

  return isDragging;
}
