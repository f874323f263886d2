import './signIn.css';
import type { ReactNode } from 'react';
import { AuthPoster } from './AuthPoster';

/** The frame of every screen before the Studio: a poster, and the screen's content beside it. */
export const SignInFrame = ({ children }: { children: ReactNode }) => (
  <div className="door">
    <AuthPoster />
    <main className="entry">{children}</main>
  </div>
);

type EntryFormProps = { onSubmit: () => void; children: ReactNode };

/** `noValidate`, because `registration/fieldRules.ts` checks the fields, not the browser. */
export const EntryForm = ({ onSubmit, children }: EntryFormProps) => (
  <SignInFrame>
    <form
      className="entry__form"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  </SignInFrame>
);

type EntryTitleProps = { step?: string; title: string; children?: ReactNode };

export const EntryTitle = ({ step, title, children }: EntryTitleProps) => (
  <header>
    {step && <p className="legend entry__step">{step}</p>}
    <h2 className="dialog__title">{title}</h2>
    {children && <p className="note">{children}</p>}
  </header>
);
