import { Wordmark } from '../../../look/Wordmark';

export const AUTH_POSTER_TITLE = 'Broadcast with confidence.';
export const AUTH_POSTER_COPY = 'One calm workspace for every source, destination and live signal.';

/** Where each fader is open for its cap, from the edge to the middle. Together the caps draw the mark. */
const GAPS = [
  ...[182, 206, 230, 253, 277, 300, 323, 347, 370, 392, 415, 438],
  ...[460, 482, 504, 526, 547, 568, 589, 609, 629, 648, 666, 682],
];
const MIDDLE = GAPS.length - 1;
const STEP = 1144 / (2 * MIDDLE);

const FADERS = [...GAPS, ...GAPS.slice(0, -1).reverse()].map((gap, place) => ({
  gap,
  x: Math.round(8 + place * STEP),
  /** From the edge, 0, to the middle, 1. */
  nearness: 1 - Math.abs(place - MIDDLE) / MIDDLE,
  lamp: place <= MIDDLE ? 'var(--hand)' : 'var(--on)',
}));

export const AuthPoster = () => (
  <section className="poster" aria-label="VarNelo Studio">
    <svg
      className="poster__art"
      viewBox="0 0 1160 941"
      preserveAspectRatio="xMidYMid slice"
      fill="none"
      aria-hidden="true"
    >
      {FADERS.map(({ x, gap, nearness, lamp }) => (
        <g key={x}>
          <path
            d={`M${x} 132V${gap}M${x} ${gap + 28}V760`}
            stroke="var(--key-up)"
            strokeWidth="2"
            opacity={0.2 + 0.75 * nearness}
          />
          <path
            d={`M${x - 8} ${gap + 8}h16v5h-16zM${x - 8} ${gap + 15}h16v5h-16z`}
            fill={lamp}
            opacity={0.28 + 0.72 * nearness}
          />
        </g>
      ))}
    </svg>
    <Wordmark />
    <div className="poster__text">
      <h1>{AUTH_POSTER_TITLE}</h1>
      <p>{AUTH_POSTER_COPY}</p>
    </div>
  </section>
);
