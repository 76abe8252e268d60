import { translate } from '../../foundation/i18n/i18n';
import { EmptyState } from '../../kit';
import './TransferEmpty.css';

export const TransferBackupGuide = () => (
  <div className="transfer-empty">
    <EmptyState title={translate('备份功能开发中')} hint={translate('后续将支持照片 / 文档自动备份至云端')} />
  </div>
);
