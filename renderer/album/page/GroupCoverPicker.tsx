import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useRetries } from '../../foundation/network/useRetries';
import { attempt, failed } from '../../kit/message/attempt';
import { showFailure, showToast, tellWaiting } from '../../kit/message/feedbackToast';
import { albumNameOf } from '../albumNameOf';
import type { PhotoPage } from '../library/LoadedPhotos';
import { useAlbumActions } from '../library/useAlbumActions';
import type { AlbumGroup, AlbumPhoto } from '../records';
import { CoverPickerDialog } from './CoverPickerDialog';

interface GroupCoverPickerProps {
  group: AlbumGroup;
  onClose: () => void;
}

/** Has one photo of an album chosen as its cover. Draw it only while it is open. */
export function GroupCoverPicker({ group, onClose }: GroupCoverPickerProps) {
  const { groupId } = group;
  const { listGroupPhotosPage, setGroupCover } = useAlbumActions();
  const [list, setList] = useState<PhotoPage>({ items: [], finished: false, serverVersion: '' });
  const [state, setState] = useState<'loading' | 'done' | 'failed'>('loading');
  const isOpen = useRef(false);
  const hasFailed = useRef(false);

  const load = async () => {
    setState('loading');
    try {
      const page = (await listGroupPhotosPage.runOrThrow(groupId, list.serverVersion))!;
      setList({ ...page, items: [...list.items, ...page.items] });
      setState('done');
      hasFailed.current = false;
    } catch {
      if (!isOpen.current) return;
      const isFirst = !list.items.length;
      if (!hasFailed.current) showFailure(translate(isFirst ? '加载相册图片失败' : '加载更多图片失败'));
      if (isFirst) return onClose();
      hasFailed.current = true;
      setState('failed');
    }
  };
  const begin = useEffectEvent(() => void load());
  useEffect(() => {
    isOpen.current = true;
    begin();
    return () => {
      isOpen.current = false;
    };
  }, []);
  useRetries(state === 'loading' ? 'other' : state, load);

  const choose = async (photo: AlbumPhoto) => {
    const isChanged = await tellWaiting(
      attempt(() => setGroupCover.runOrThrow(groupId, photo), failed(translate('更换封面失败'))),
    );
    if (!isChanged) return;
    showToast(translate('已更换封面'));
    onClose();
  };

  return (
    <CoverPickerDialog
      photos={list.items}
      albumName={albumNameOf(group)}
      loading={state !== 'done'}
      finished={list.finished}
      onLoadMore={() => void load()}
      onConfirm={photo => void choose(photo)}
      onCancel={onClose}
    />
  );
}
