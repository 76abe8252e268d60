import { useNavigate } from 'react-router';
import { translate } from '../foundation/i18n/i18n';
import { CardWaves, ShortcutPicture } from '../kit';
import './ShortcutCards.css';

/** Four places that have no entry of their own in the side bar. */
export function ShortcutCards() {
  const navigate = useNavigate();
  const cards = [
    { place: 'link', label: translate('分享链接'), path: '/files/share' },
    { place: 'group', label: translate('共享组'), path: '/files/share-dir' },
    { place: 'note', label: translate('笔记'), path: '/files/note' },
    { place: 'safe', label: translate('保险箱'), path: '/safe-box' },
  ] as const;
  return (
    <nav className="shortcut-cards">
      {cards.map(({ place, label, path }) => (
        <button key={place} type="button" onClick={() => void navigate(path)}>
          <ShortcutPicture place={place} />
          <span>{label}</span>
          <CardWaves />
        </button>
      ))}
    </nav>
  );
}
