import type { Environment } from './resolveEnvironment';

/** What an installed build is for. The installer for the development servers is built with "development" here. */
export const PACKAGED_ENVIRONMENT: Environment = 'production';
