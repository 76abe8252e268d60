import { useState } from 'react';
import { useUserScopedStorage } from '../foundation/account/UserScopedStorage';
import { translate } from '../foundation/i18n/i18n';
import { useFreeMoment } from '../foundation/page/freeMoment';
import { NoticeDialog } from '../notices/storage/NoticeDialog';
import { titleOfFiles } from '../notification/titleOfFiles';
import { forgetAwaited, readAwaited } from './awaitedMoves';

/** Names the items that never moved into the safe box: the client ended, or the account signed out, while they waited. */
export function CutShortMoves() {
  const storage = useUserScopedStorage()!;
  const [items, setItems] = useState(() => readAwaited(storage));
  const isTime = useFreeMoment(items.length > 0);
  if (!isTime) return null;
  const close = () => {
    forgetAwaited(storage, items);
    setItems([]);
  };
  const notice = {
    title: translate('移入保险箱失败'),
    content: titleOfFiles(items[0]!.name, items.length),
    main: { label: translate('我知道了'), onClick: close },
  };
  return <NoticeDialog notice={notice} isUnasked onClose={close} />;
}
