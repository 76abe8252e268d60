import { type MouseEvent, useState } from 'react';
import { Menu, type MenuItem } from '../kit';
import { isControl } from './controls/rowEvents';

/** The menu of a page of files: on its rows about what is selected, and beside them about the page. */
export function usePageMenu({ clear }: { clear: () => void }) {
  const [position, setPosition] = useState<{ x: number; y: number }>();
  return {
    /** For the list, which has selected the row. */
    openMenu: setPosition,
    /** For the page's outermost element. */
    pageEvents: {
      onContextMenu(event: MouseEvent): void {
        // Clicks in menus and dialogs come here, too, though they lie elsewhere.
        if (!event.currentTarget.contains(event.target as Node) || isControl(event.target)) return;
        event.preventDefault();
        clear();
        setPosition({ x: event.clientX, y: event.clientY });
      },
    },
    menuOf: (items: MenuItem[]) => (
      <Menu
        open={position !== undefined}
        position={position}
        items={items}
        onClose={() => setPosition(undefined)}
      />
    ),
  };
}
