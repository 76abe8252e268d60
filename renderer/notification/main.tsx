import '../../resources/look/tokens.css';
import '../../resources/look/base.css';
import { createRoot } from 'react-dom/client';
import '../../bridge/page/globals';
import { NotificationStack } from './NotificationStack';

createRoot(document.getElementById('root')!).render(<NotificationStack />);
