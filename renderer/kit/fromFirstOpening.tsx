import { type ComponentType, useLayoutEffect, useState } from 'react';

/**
 * Most dialogs, menus and panels of a page are never opened: until then there is nothing of them. From then on they
 * stay, so that they close as they have opened and know what was in them.
 */
export function fromFirstOpening<Props extends { open: boolean }>(
  Panel: ComponentType<Props>,
): ComponentType<Props> {
  return function FromFirstOpening(props: Props) {
    const { open } = props;
    const [isThere, setThere] = useState(open);
    // Only what was closed before opens visibly.
    useLayoutEffect(() => {
      if (open) setThere(true);
    }, [open]);
    return open || isThere ? <Panel {...props} open={open && isThere} /> : null;
  };
}
