import { createContext, useContext } from 'react';
import { Skeleton } from '../../kit';

/** What a list without rows shows while it waits for them. */
export const ListWaitContext = createContext<'nothing' | 'bars' | undefined>(undefined);

/** Stands where the rows of a list will be. */
export const ListBars = () => useContext(ListWaitContext) === 'bars' && <Skeleton />;
