import { createRoot } from 'react-dom/client';
import { currentLanguage } from '../foundation/i18n/i18n';
import { Gallery } from './Gallery';

document.documentElement.lang = currentLanguage();
createRoot(document.getElementById('root')!).render(<Gallery />);
