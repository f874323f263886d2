import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from '../../../ui';

type FormActionsProps = { error?: string; information?: string; children: ReactNode };

/**
 * The buttons of a form, and above them what it has to say as a whole. One line fits between two rows: nothing moves
 * when it comes or goes.
 */
export const FormActions = ({ error, information, children }: FormActionsProps) => (
  <div className="actions">
    <div className="actions__message">
      <p className="actions__error" role="alert">
        {error && (
          <>
            <Icon of={TriangleAlert} />
            {error}
          </>
        )}
      </p>
      <p className="note" role="status">
        {!error && information}
      </p>
    </div>
    <div className="actions__keys">{children}</div>
  </div>
);
