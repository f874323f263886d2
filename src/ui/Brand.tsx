/** The wordmark as it is drawn. */
export const BrandVectorWordmark = () => <img src="/varnelo-wordmark.svg" alt="VarNelo" draggable={false} />;

/** The wordmark in a frame of one height, for the head of a screen or a card. */
export const BrandWordmark = () => (
  <span className="brand">
    <BrandVectorWordmark />
  </span>
);

export const BrandLogoMark = () => (
  <img className="brand__mark" src="/varnelo-icon.png" alt="VarNelo" draggable={false} />
);
