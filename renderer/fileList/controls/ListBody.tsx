import { type HTMLAttributes, type ReactNode, type Ref, useContext } from 'react';
import { ListBars, ListWaitContext } from './ListBars';
import './ListBody.css';

export interface ListBodyProps {
  /** The part that scrolls. */
  bodyRef: Ref<HTMLDivElement>;
  bodyEvents?: HTMLAttributes<HTMLDivElement>;
  /** The empty space in place of the rows that a long list doesn't draw, as `useVirtualWindow` tells it. */
  spacers?: { topSpacer: number; bottomSpacer: number };
  children: ReactNode;
  /** Stands below the last of all rows. */
  end?: ReactNode;
}

/** As the look draws it. It takes its room from the margin, so that columns stay below their heads. */
const scrollBar = 12;

/** The scrolling part of a table or grid. */
export function ListBody(props: ListBodyProps & { attributes: HTMLAttributes<HTMLElement>; margin: number }) {
  const { margin, spacers, children } = props;
  const waits = useContext(ListWaitContext) !== undefined;
  return (
    <div
      tabIndex={-1}
      {...props.bodyEvents}
      {...props.attributes}
      ref={props.bodyRef}
      className="list-body"
      style={{ paddingLeft: margin, paddingRight: margin - scrollBar }}
    >
      {waits ? (
        <ListBars />
      ) : (
        <>
          <div style={{ height: spacers?.topSpacer }} />
          {children}
          <div style={{ height: spacers?.bottomSpacer }} />
          {props.end}
        </>
      )}
    </div>
  );
}
