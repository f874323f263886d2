/*
 * Renders the static poster with its animated-free content: background, wordmark, a heading and
 * one sentence, without state or props.
 */
import { Wordmark } from '../../../look/Wordmark';
import { Ambient } from '../../../ui';

export const AuthPoster = () => (
  <section className="poster" aria-label="VarNelo Studio">
    <Ambient />
    <Wordmark />
    <div className="poster__text">
      <h1>Broadcast with confidence.</h1>
      <p>One calm workspace for every source, destination and live signal.</p>
    </div>
  </section>
);
