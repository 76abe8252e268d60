import { type FC, useEffect, useState } from 'react';
import { whenStarted } from './whenStarted';

/**
 * A page or panel whose code the first page doesn't wait for: it loads when nothing else is to do, or when it is shown.
 * React's own `lazy` would leave the place empty for 300 ms at least.
 */
export function onDemand<Props extends object = object>(load: () => Promise<FC<Props>>): FC<Props> {
  let loaded: FC<Props> | undefined;
  const loadOnce = async () => {
    loaded ??= await load();
    return loaded;
  };
  // When it fails, the visit tries again.
  whenStarted(() => void loadOnce().catch(() => {}));

  return function OnDemand(props: Props) {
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
    return Page && <Page {...props} />;
  };
}
