import { translate } from '../foundation/i18n/i18n';
import { Button, ModalDialog } from '../kit';
import type { ItemDetails } from './itemDetails';
import './DetailsDialog.css';

interface DetailsDialogProps {
  open: boolean;
  details: ItemDetails;
  onClose: () => void;
}

export function DetailsDialog({ open, details: { summary, rows }, onClose }: DetailsDialogProps) {
  return (
    <ModalDialog
      open={open}
      title={translate('详细信息')}
      footer={<Button onClick={onClose}>{translate('关闭')}</Button>}
      onClose={onClose}
    >
      {summary && <p className="file-details__summary">{summary}</p>}
      <dl className="file-details">
        {rows.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </ModalDialog>
  );
}
