import type { ReactNode } from 'react';
import { DialogFrame } from './ui';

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
    Open this address in Chrome, in Edge, or in another browser that is built on Chromium.
  </InPlaceOfSignIn>
);

export const NoStorageScreen = () => (
  <InPlaceOfSignIn title="VarNelo Studio cannot store anything here">
    Your browser blocks the data of this site. Allow it in the browser’s settings, then load this page again.
  </InPlaceOfSignIn>
);
