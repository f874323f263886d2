/** Why something is not done, beside what was pressed. */
export const Problem = ({ text, className = '' }: { text: string; className?: string }) =>
  text && (
    <p className={`field__error ${className}`.trim()} role="alert">
      {text}
    </p>
  );
