export type Environment = 'local' | 'development' | 'production';

const ENVIRONMENTS: readonly string[] = ['local', 'development', 'production'];

export const isEnvironment = (word: unknown): word is Environment =>
  typeof word === 'string' && ENVIRONMENTS.includes(word);

/** Only a run from a checkout can be redirected. An installed build uses its built-in environment. */
export const resolveEnvironment = (
  override: string | undefined,
  isPackaged: boolean,
  packagedEnvironment: Environment = 'production',
): Environment => {
  if (isPackaged) return packagedEnvironment === 'development' ? 'development' : 'production';
  const word = override?.trim();
  return isEnvironment(word) ? word : 'development';
};
