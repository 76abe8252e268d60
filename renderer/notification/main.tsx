import '../kit/tokens.css';
import '../kit/base.css';
import { createRoot } from 'react-dom/client';
import '../../bridge/page/globals';
import { NotificationStack } from './NotificationStack';

createRoot(document.getElementById('root')!).render(<NotificationStack />);
