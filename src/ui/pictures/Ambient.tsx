/** The heights of the faders in the left half, from the edge to the middle, in a drawing of 1160 by 941. */
const CAPS = [
  190, 214, 238, 261, 285, 308, 331, 355, 378, 400, 423, 446, 468, 490, 512, 534, 555, 576, 597, 617, 637, 656, 674,
  690,
];
const MIDDLE = 580;
const APART = 24.87;

const Fader = ({ x, y, depth, colour }: { x: number; y: number; depth: number; colour: string }) => (
  <>
    <path
      d={`M${x} 132V${y - 8}M${x} ${y + 20}V760`}
      stroke="var(--key-up)"
      strokeWidth="2"
      opacity={0.2 + 0.75 * depth}
    />
    <path
      d={`M${x - 8} ${y}h16v5h-16zM${x - 8} ${y + 7}h16v5h-16z`}
      fill={`var(${colour})`}
      opacity={0.28 + 0.72 * depth}
    />
  </>
);

/** The background of the sign-in screens: the faders of a mixer form the product's logo. */
export const Ambient = () => (
  <svg className="ambient" viewBox="0 0 1160 941" preserveAspectRatio="xMidYMid slice" fill="none" aria-hidden>
    {CAPS.map((y, index) => {
      const fromMiddle = Math.round((CAPS.length - 1 - index) * APART);
      const depth = index / (CAPS.length - 1);
      return (
        <g key={y}>
          <Fader x={MIDDLE - fromMiddle} y={y} depth={depth} colour="--hand" />
          {fromMiddle > 0 && <Fader x={MIDDLE + fromMiddle} y={y} depth={depth} colour="--on" />}
        </g>
      );
    })}
  </svg>
);
