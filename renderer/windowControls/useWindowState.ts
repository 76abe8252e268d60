import { useEffect, useState } from 'react';
import '../../bridge/page/globals';

export function useWindowState() {
  const [isMaximized, setIsMaximized] = useState(false);
  const [isFullScreen, setIsFullScreen] = useState(false);

  useEffect(() => {
    const stops = [
      vdBridge.window.on('maximize', () => setIsMaximized(true)),
      vdBridge.window.on('unmaximize', () => setIsMaximized(false)),
      vdBridge.window.on('enter-full-screen', () => setIsFullScreen(true)),
      vdBridge.window.on('leave-full-screen', () => setIsFullScreen(false)),
    ];
    vdBridge.window.isMaximized().then(setIsMaximized, () => {});
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  return { isMaximized, isFullScreen };
}
