import { createContext, useContext } from 'react';

export const ActivePageContext = createContext(true);

/** False for a page that stays mounted behind the one on screen. */
export const useIsActivePage = () => useContext(ActivePageContext);
