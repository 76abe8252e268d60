import { translate } from '../../../foundation/i18n/i18n';
import { Button, EllipsisText, EmptyState, LoadErrorState, Loading, ModalDialog } from '../../../kit';
import type { NativeEditCopies } from '../../nativeEditCopies';
import { formatTransferTime } from '../model/formatTransfer';
import { useCopyList } from './useCopyList';
import './LocalEditCopiesDialog.css';

interface LocalEditCopiesDialogProps {
  copies: Pick<NativeEditCopies, 'list' | 'reveal'>;
  getSessionGeneration: () => number;
  onClose: () => void;
}

/** Edits that didn't reach the cloud, and where they lie on this machine. */
export function LocalEditCopiesDialog({ copies, getSessionGeneration, onClose }: LocalEditCopiesDialogProps) {
  return (
    <ModalDialog open title={translate('本地编辑副本')} width={480} onClose={onClose}>
      <p className="local-copies__hint">
        {translate('定位只打开文件所在位置，不会上传。你可以手动上传需要保留的副本。')}
      </p>
      <CopyList list={useCopyList(copies, getSessionGeneration)} />
    </ModalDialog>
  );
}

function CopyList({ list }: { list: ReturnType<typeof useCopyList> }) {
  const { listing, isRevealing, unavailableId, load, reveal } = list;
  if (listing.state === 'loading') return <Loading text={translate('加载中…')} />;
  if (listing.state === 'failed')
    return <LoadErrorState message={translate('无法读取本地编辑副本')} onRetry={load} />;
  if (!listing.copies.length) {
    return (
      <div role="status">
        <EmptyState title={translate('暂无本地编辑副本')} />
      </div>
    );
  }
  return (
    <ul className="local-copies">
      {listing.copies.map(({ id, fileName, retainedAt }) => (
        <li key={id} className="local-copies__copy">
          <div className="local-copies__about">
            <EllipsisText text={fileName} />
            <span className="local-copies__time">{formatTransferTime(retainedAt)}</span>
            {id === unavailableId && (
              <span className="local-copies__failure" role="alert">
                {translate('本地副本已不可用')}
              </span>
            )}
          </div>
          <Button size="small" disabled={isRevealing} onClick={() => void reveal(id)}>
            {translate('定位本地副本')}
          </Button>
        </li>
      ))}
    </ul>
  );
}
