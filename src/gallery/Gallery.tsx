/*
 * Picks one sample from the address: the decoded hash is looked up in `screens`, and a match is
 * rendered alone, while any other name gives the list of links. Each link encodes the name that
 * the lookup decodes again, so a click changes the hash and the subscription renders the new
 * screen.
 */
import './gallery.css';
import { useSyncExternalStore } from 'react';
import { Wordmark } from '../look/Wordmark';
import { screens } from './screens';

/**
 * Kept outside the component so that its identity is stable; React subscribes again whenever it
 * gets a different subscribe function.
 */
const onHashChange = (listener: () => void) => {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
};

/** Shows the screen whose name follows the # in the address, or else a list of all screens. */
export const Gallery = () => {
  const name = decodeURIComponent(useSyncExternalStore(onHashChange, () => location.hash.slice(1)));
  const Screen = screens[name];
  if (Screen) {
    return (
      <div data-screen={name}>
        <Screen />
      </div>
    );
  }
  return (
    <main className="index">
      <Wordmark />
      <ul>
        {Object.keys(screens).map((each) => (
          <li key={each} className="row">
            <a className="row__text" href={`#${encodeURIComponent(each)}`}>
              {each}
            </a>
          </li>
        ))}
      </ul>
    </main>
  );
};
