import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from '../../../ui';

export const FormError = ({ children }: { children?: string }) => (
  <p className="actions__error" role="alert">
    {children && (
      <>
        <Icon of={TriangleAlert} />
        {children}
      </>
    )}
  </p>
);

type FormActionsProps = { error?: string; information?: string; children: ReactNode };

/** The buttons of a form, with a message above them. There is always room for one line, so that nothing moves. */
export const FormActions = ({ error, information, children }: FormActionsProps) => (
  <div className="actions">
    <div className="actions__message">
      <FormError>{error}</FormError>
      <p className="note" role="status">
        {!error && information}
      </p>
    </div>
    <div className="actions__keys">{children}</div>
  </div>
);
