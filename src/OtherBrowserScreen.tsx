/*
 * Shows a notice in place of the sign-in when the browser, its storage or the page's port rules
 * out using the Studio. The three screens differ only in their text and share one dialog, which
 * has no button: the remedy lies outside the page.
 */
import type { ReactNode } from 'react';
import { DialogFrame } from './ui';

/**
 * `labelledBy` must match the id of the heading. The id is fixed, so show only one of these
 * screens at a time.
 */
const InPlaceOfSignIn = ({ title, children }: { title: string; children: ReactNode }) => (
  <DialogFrame role="alertdialog" className="dialog--ask elsewhere" labelledBy="in-place-of-sign-in">
    <header className="dialog__head">
      <h1 className="dialog__title" id="in-place-of-sign-in">
        {title}
      </h1>
    </header>
    <p className="dialog__body">{children}</p>
  </DialogFrame>
);

/** For a browser without the features that the Studio needs for its picture and sound. */
export const OtherBrowserScreen = () => (
  <InPlaceOfSignIn title="VarNelo Studio needs another browser">
    On a computer, open this address in Chrome, Edge or another browser that is based on Chromium.
  </InPlaceOfSignIn>
);

export const NoStorageScreen = () => (
  <InPlaceOfSignIn title="VarNelo Studio cannot store anything here">
    Your browser does not let this site store data. Allow it in the browser’s settings, then reload this page.
  </InPlaceOfSignIn>
);

export const OtherPortScreen = () => (
  <InPlaceOfSignIn title="You cannot sign in on this port">
    The local service accepts only pages from port 4173. Start “npm run browser” without VARNELO_BROWSER_PORT.
  </InPlaceOfSignIn>
);
