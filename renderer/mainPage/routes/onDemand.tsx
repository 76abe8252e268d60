import { type FC, useEffect, useState } from 'react';
import { whenStarted } from '../../foundation/page/whenStarted';

/**
 * A page whose code the first page doesn't wait for: it loads when nothing else is to do, or when somebody goes there.
 * React's own `lazy` would leave the place empty for 300 ms at least.
 */
export function onDemand(load: () => Promise<FC>): FC {
  let loaded: FC | undefined;
  const loadOnce = async () => {
    loaded ??= await load();
    return loaded;
  };
  // When it fails, the visit tries again.
  whenStarted(() => void loadOnce().catch(() => {}));

  return function PageOnDemand() {
    const [Page, setPage] = useState(() => loaded);
    useEffect(() => {
      if (Page) return;
      loadOnce().then(
        page => setPage(() => page),
        error =>
          // Shown where errors of pages are.
          setPage(() => {
            throw error;
          }),
      );
    }, [Page]);
    return Page && <Page />;
  };
}
