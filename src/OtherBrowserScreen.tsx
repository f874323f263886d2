import { DialogFrame } from './ui';

/** In place of the sign-in, for a browser that cannot make a picture or a sound of its own. */
export const OtherBrowserScreen = () => (
  <DialogFrame role="alertdialog" className="dialog--ask elsewhere" labelledBy="other-browser">
    <header className="dialog__head">
      <h1 className="dialog__title" id="other-browser">
        VarNelo Studio needs another browser
      </h1>
    </header>
    <p className="dialog__body">
      Open this address in Chrome, in Edge, or in another browser that is built on Chromium.
    </p>
  </DialogFrame>
);
