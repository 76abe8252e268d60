import { createRoot } from 'react-dom/client';
import { currentLanguage } from '../foundation/i18n/i18n';
import { keepFocusOnPress } from '../foundation/page/keepFocusOnPress';
import { Gallery } from './Gallery';

document.documentElement.lang = currentLanguage();
keepFocusOnPress();
createRoot(document.getElementById('root')!).render(<Gallery />);
