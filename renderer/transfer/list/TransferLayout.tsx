import { useSearchParams } from 'react-router';
import { TransferBackupGuide } from './TransferBackupGuide';
import { TransferListPanel } from './TransferListPanel';

/** What "/transfer" shows: the tasks, or with the query "tab=backup" what will back up this machine. */
export function TransferLayout() {
  const [query] = useSearchParams();
  return query.get('tab') === 'backup' ? <TransferBackupGuide /> : <TransferListPanel />;
}
