import { filmsBackWithShow } from '../media';
import { useProgram } from '../program';
import { useStore, useStudio } from '../runtime';

const NAMES = new Intl.ListFormat('en-GB');

/**
 * The films that the next show plays again, as one text. Some are only for the people in the hall, and nothing tells
 * them from an opener that was tried.
 */
export const useReturningFilms = (): string => {
  const onAir = useStore(useProgram().onAir, (taken) => taken);
  return useStudio((state) => NAMES.format(filmsBackWithShow(state, onAir).map(({ name }) => `“${name}”`)));
};
