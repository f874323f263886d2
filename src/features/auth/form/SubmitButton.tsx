import type { ReactNode } from 'react';

type SubmitButtonProps = { isBusy?: boolean; isOff?: boolean; children: ReactNode };

/** The one main action of a form. While it cannot be pressed it keeps the focus, so that a keyboard stays where it is. */
export const SubmitButton = ({ isBusy = false, isOff = isBusy, children }: SubmitButtonProps) => (
  <button
    type="submit"
    className="btn btn--main btn--l btn--wide"
    aria-busy={isBusy || undefined}
    aria-disabled={isOff || undefined}
    onClick={(event) => {
      if (isOff) event.preventDefault();
    }}
  >
    {isBusy && <span className="spinner" />}
    {children}
  </button>
);
