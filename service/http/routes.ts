import type { IncomingHttpHeaders } from 'node:http';
import type { Fields } from './fields';

export type Call = {
  method: string;
  /** Without the leading slash. */
  path: string;
  /** The decoded path parameters, by name. */
  params: Readonly<Record<string, string>>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** The address under which the service was called, as "http://127.0.0.1:6970". */
  calledAt: string;
  /** The token of the authorization header, or an empty text. */
  bearer: string;
  text: string;
  /** The raw body, for a form with files. */
  bytes: Buffer;
  /** The parsed body, if it is JSON or a simple form. */
  body: Fields;
};

/** An answer with its own status, headers or content type. */
export class Reply {
  constructor(
    readonly status: number,
    /** A stream is sent as it comes, and may have no end. */
    readonly body: unknown,
    readonly headers: Readonly<Record<string, string>> = {},
  ) {}
}

/** Returns a record or a `Reply`, or throws a `Refusal`. */
export type Handler = (call: Call) => unknown;

/** Keyed by method and path: `'GET users/:userId'`. */
export type Routes = Readonly<Record<string, Handler>>;

const decode = (part: string): string => {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
};

const match = (pattern: string, path: string): Record<string, string> | undefined => {
  const wanted = pattern.split('/');
  const given = path.split('/');
  if (wanted.length !== given.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of wanted.entries()) {
    const value = given[index] ?? '';
    if (part.startsWith(':') && value) params[part.slice(1)] = decode(value);
    else if (part !== value) return undefined;
  }
  return params;
};

/** Finds what a table with such keys holds for a call. */
export const findRoute = <Item>(
  routes: Readonly<Record<string, Item>>,
  method: string,
  path: string,
): { found: Item; params: Record<string, string> } | undefined => {
  for (const [key, found] of Object.entries(routes)) {
    const [routeMethod, pattern = ''] = key.split(' ');
    const params = routeMethod === method ? match(pattern, path) : undefined;
    if (params) return { found, params };
  }
  return undefined;
};
