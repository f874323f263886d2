export const Wordmark = () => (
  <span className="wordmark" role="img" aria-label="VarNelo Studio">
    <svg viewBox="0 0 22 18" aria-hidden="true">
      <path fill="#b980ff" d="M0 0h4.4l5.7 18H5.9z" />
      <path fill="currentColor" d="M22 0h-4.4l-5.7 18h4.2z" />
    </svg>
    <span>
      VarNelo <span>Studio</span>
    </span>
  </span>
);
