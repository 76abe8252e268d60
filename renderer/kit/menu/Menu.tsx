import { Menu as Base } from '@base-ui/react/menu';
import { type KeyboardEvent, type ReactNode, useCallback, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useCoveredMenu } from '../../foundation/page/blockingOverlay';
import { isFocusShown } from '../../foundation/page/keepFocusOnPress';
import { type Anchor, comesFromAnchor, nameOfAnchor } from '../anchor';
import { dropSecondClick } from '../dropSecondClick';
import { fromFirstOpening } from '../fromFirstOpening';
import type { IconId } from '../icons/icons';
import { KitIcon } from '../icons/KitIcon';
import { joinClasses } from '../joinClasses';
import { Tooltip } from '../Tooltip';
import { useReturnFocus } from '../useReturnFocus';
import { menuMargin, type Position, placeMenu } from './placeMenu';
import './Menu.css';

export interface MenuItem {
  /** Unique in its list. */
  key: string;
  type?: 'separator';
  label?: ReactNode;
  icon?: IconId | Exclude<ReactNode, string>;
  disabled?: boolean;
  danger?: boolean;
  /** A tip beside the entry, such as why it is disabled. */
  title?: string;
  /** Makes the entry one of a choice. The menu then stays open and shows the new choice. */
  checked?: boolean;
  onClick?: () => void;
  /** The entries of a submenu, which have none of their own. */
  children?: MenuItem[];
  /** Stands after the label, such as the entry's key. */
  extra?: ReactNode;
}

interface MenuProps {
  open: boolean;
  items: MenuItem[];
  onClose: () => void;
  /** Where the menu opens, in window coordinates; or else the control that it hangs on. */
  position?: Position;
  anchor?: Anchor;
  /** By default the name of that control. */
  label?: string;
}

export const Menu = fromFirstOpening(function Menu({
  open,
  items,
  onClose,
  position,
  anchor,
  label,
}: MenuProps) {
  const popup = useRef<HTMLDivElement>(null);
  useReturnFocus(open, popup);
  useCoveredMenu(open, onClose);
  /** The library waits for the next frame, and a quick key would go to what lies behind. */
  const focusAtOnce = useCallback((element: HTMLDivElement | null) => {
    popup.current = element;
    if (!element || element.contains(document.activeElement)) return;
    element.focus({ preventScroll: true });
    const begin = () => {
      if (isFocusShown() && document.activeElement === element) firstEntryOf(element)?.focus();
    };
    // Before the next key, when keys were used already. Of the first one it is known only later.
    queueMicrotask(begin);
    setTimeout(begin);
  }, []);
  const closeOnTab = (event: KeyboardEvent) => {
    if (event.key !== 'Tab') return;
    event.preventDefault();
    // It may be in a submenu, from where it wouldn't find back.
    popup.current?.focus();
    onClose();
  };
  const pointAnchor = position && {
    getBoundingClientRect: () => {
      const { offsetWidth: width = 0, offsetHeight: height = 0 } = popup.current ?? {};
      const place = placeMenu(position, { width, height }, { width: innerWidth, height: innerHeight });
      return new DOMRect(place.x, place.y, 0, 0);
    },
  };
  return (
    <Base.Root
      open={open}
      modal={false}
      onOpenChange={(stays, { reason, event }) => {
        if (!stays && !comesFromAnchor(anchor, reason, event)) onClose();
      }}
    >
      <Base.Portal>
        <Base.Positioner
          anchor={pointAnchor ?? anchor}
          positionMethod="fixed"
          align="start"
          sideOffset={position ? 0 : 4}
          collisionPadding={position ? 0 : 8}
          collisionAvoidance={position && { side: 'none', align: 'none' }}
        >
          <Base.Popup
            ref={focusAtOnce}
            finalFocus={false}
            onKeyDown={closeOnTab}
            onClickCapture={dropSecondClick}
            className={joinClasses('lu-menu', position && 'lu-menu--at-pointer')}
            aria-label={label ?? nameOfAnchor(anchor) ?? translate('操作')}
          >
            <Items items={items} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
});

const firstEntryOf = (menu: HTMLElement) =>
  menu.querySelector<HTMLElement>('[role^="menuitem"]:not([aria-disabled="true"])');

const Items = ({ items }: { items: MenuItem[] }) =>
  items.map(item => {
    if (item.type === 'separator') return <Base.Separator key={item.key} className="lu-menu__separator" />;
    return item.children?.length ? (
      <Submenu key={item.key} item={item} />
    ) : (
      <Entry key={item.key} item={item} />
    );
  });

const classOf = ({ danger }: MenuItem) => joinClasses('lu-menu__item', danger && 'lu-menu__item--danger');

function Entry({ item }: { item: MenuItem }) {
  const { checked, disabled, title, onClick } = item;
  const look = { className: classOf(item), disabled, onClick, children: <Content item={item} /> };
  return (
    <Tooltip text={title} placement="right">
      {checked === undefined ? (
        <Base.Item {...look} />
      ) : (
        <Base.Item {...look} role="menuitemradio" aria-checked={checked} closeOnClick={false} />
      )}
    </Tooltip>
  );
}

const Submenu = ({ item }: { item: MenuItem }) => (
  <Base.SubmenuRoot closeParentOnEsc>
    <Tooltip text={item.title} placement="right">
      <Base.SubmenuTrigger className={classOf(item)} disabled={item.disabled} delay={0}>
        <Content item={item} />
        <KitIcon className="lu-menu__arrow" id="chevron-right" size={16} />
      </Base.SubmenuTrigger>
    </Tooltip>
    <Base.Portal>
      <Base.Positioner
        positionMethod="fixed"
        sideOffset={8}
        alignOffset={-4}
        collisionPadding={{ top: 4, left: 0, right: 0, bottom: menuMargin.bottom }}
        collisionAvoidance={{ side: 'flip', align: 'shift' }}
      >
        <Base.Popup className="lu-menu">
          <Items items={item.children ?? []} />
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  </Base.SubmenuRoot>
);

const Content = ({ item: { icon, label, extra, checked } }: { item: MenuItem }) => (
  <>
    {checked !== undefined && (
      <span className="lu-menu__check">{checked && <KitIcon id="check" size={16} />}</span>
    )}
    {typeof icon === 'string' ? <KitIcon id={icon as IconId} size={16} /> : icon}
    <span className="lu-menu__label">{label}</span>
    {extra && <span className="lu-menu__extra">{extra}</span>}
  </>
);
