export const BrandVectorWordmark = () => <img src="/varnelo-wordmark.svg" alt="VarNelo" draggable={false} />;

/** The wordmark with a fixed height, for the head of a screen or a card. */
export const BrandWordmark = () => (
  <span className="brand">
    <BrandVectorWordmark />
  </span>
);

/** The logo's two strokes, in a `viewBox` of 22 × 18. */
export const LogoStrokes = () => (
  <>
    <path fill="#b980ff" d="M0 0h4.4l5.7 18H5.9z" />
    <path fill="currentColor" d="M22 0h-4.4l-5.7 18h4.2z" />
  </>
);

export const BrandLogoMark = () => (
  <svg className="brand__mark" viewBox="0 0 22 18" role="img" aria-label="VarNelo">
    <LogoStrokes />
  </svg>
);
