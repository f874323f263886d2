/** Says why something failed, next to the control that was pressed. */
export const Problem = ({ text, className = '' }: { text: string; className?: string }) =>
  text && (
    <p className={`field__error ${className}`.trim()} role="alert">
      {text}
    </p>
  );
