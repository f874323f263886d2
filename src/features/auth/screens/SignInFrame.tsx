import './signIn.css';
import type { ReactNode } from 'react';
import { AuthPoster } from './AuthPoster';

/** Every screen before the Studio: the poster, and beside it what the operator has to do. */
export const SignInFrame = ({ children }: { children: ReactNode }) => (
  <div className="door">
    <AuthPoster />
    <main className="entry">{children}</main>
  </div>
);

type EntryFormProps = { onSubmit: () => void; children: ReactNode };

/** The rules of the product judge the fields, not those of the browser. */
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
