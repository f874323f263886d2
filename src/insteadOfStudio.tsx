/*
 * Renders one of five standalone pages into the root element, picked by name from a table. The
 * accepted names are derived from the table's keys, so a new entry extends the type as well.
 * Without a root element nothing is shown.
 */
import './look/index.css';
import { createRoot } from 'react-dom/client';
import { NoStorageScreen, OtherBrowserScreen, OtherPortScreen } from './OtherBrowserScreen';
import { GuestRouteUnavailable } from './visitors/GuestRouteUnavailable';
import { StudioOnPhone } from './visitors/StudioOnPhone';

const PAGES = {
  guest: GuestRouteUnavailable,
  phone: StudioOnPhone,
  otherBrowser: OtherBrowserScreen,
  noStorage: NoStorageScreen,
  otherPort: OtherPortScreen,
};
export type PageInstead = keyof typeof PAGES;

/** Shows a page instead of the Studio, where the Studio cannot run. */
export const showInstead = (name: PageInstead): void => {
  const Page = PAGES[name];
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<Page />);
};
