import { TriangleAlert } from 'lucide-react';

/** What a form has to say as a whole. It takes the room between two rows, so that one line moves nothing. */
export const FormMessage = ({ error, information }: { error?: string; information?: string }) => (
  <div className="entry__message">
    <p className="field__message" role="alert">
      {error && (
        <>
          <TriangleAlert className="icon" aria-hidden />
          {error}
        </>
      )}
    </p>
    <p className="note" role="status">
      {!error && information}
    </p>
  </div>
);
