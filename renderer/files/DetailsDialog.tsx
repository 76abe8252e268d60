import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { Button, ModalDialog } from '../kit';
import { detailsOf } from './itemDetails';
import './DetailsDialog.css';

interface DetailsDialogProps {
  open: boolean;
  items: readonly DiskItem[];
  dirName: string;
  onClose: () => void;
}

export function DetailsDialog({ open, items, dirName, onClose }: DetailsDialogProps) {
  return (
    <ModalDialog
      open={open}
      title={translate('详细信息')}
      footer={<Button onClick={onClose}>{translate('关闭')}</Button>}
      onClose={onClose}
    >
      <Details items={items} dirName={dirName} />
    </ModalDialog>
  );
}

function Details({ items, dirName }: Pick<DetailsDialogProps, 'items' | 'dirName'>) {
  const { summary, rows } = detailsOf(items, dirName);
  return (
    <>
      {summary && <p className="file-details__summary">{summary}</p>}
      <dl className="file-details">
        {rows.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </>
  );
}
