import { type HTMLAttributes, type ReactNode, type Ref, useState } from 'react';
import './ListBody.css';

export interface ListBodyProps {
  /** The part that scrolls. */
  bodyRef: Ref<HTMLDivElement>;
  bodyEvents?: HTMLAttributes<HTMLDivElement>;
  /** The empty space in place of the rows that a long list doesn't draw, as `useVirtualWindow` tells it. */
  spacers?: { topSpacer: number; bottomSpacer: number };
  children: ReactNode;
}

/** The scrolling part of a table or grid. */
export function ListBody(props: ListBodyProps & { attributes: HTMLAttributes<HTMLElement>; margin: number }) {
  const { margin, spacers, children } = props;
  // The scroll bar takes its room from the margin, so that columns stay below their heads.
  const [scrollBar] = useState(measureScrollBar);
  return (
    <div
      {...props.bodyEvents}
      {...props.attributes}
      ref={props.bodyRef}
      className="list-body"
      style={{ paddingLeft: margin, paddingRight: margin - scrollBar }}
    >
      <div style={{ height: spacers?.topSpacer }} />
      {children}
      <div style={{ height: spacers?.bottomSpacer }} />
    </div>
  );
}

/** Nothing where scroll bars lie over what scrolls. */
function measureScrollBar(): number {
  const probe = document.createElement('div');
  Object.assign(probe.style, { position: 'absolute', overflow: 'scroll', scrollbarWidth: 'thin' });
  document.body.append(probe);
  const width = probe.offsetWidth - probe.clientWidth;
  probe.remove();
  return width;
}
