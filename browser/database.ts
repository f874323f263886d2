/** One table of the browser's own database. Each call settles when the browser has written its changes. */
export type Table<Row> = {
  get: (key: IDBValidKey) => Promise<Row | undefined>;
  /** Every row, or those whose keys lie in a range. */
  all: (range?: IDBKeyRange) => Promise<Row[]>;
  put: (row: Row) => Promise<void>;
  /** Removes a row and returns it. */
  take: (key: IDBValidKey) => Promise<Row | undefined>;
};

type Place = { database: string; table: string; keyPath: string | string[] };

const settled = <Value>(request: IDBRequest<Value>): Promise<Value> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const open = async ({ database, table, keyPath }: Place): Promise<IDBDatabase> => {
  const opening = indexedDB.open(database, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(table, { keyPath });
  return settled(opening);
};

export const createTable = <Row>(place: Place): Table<Row> => {
  let opened: Promise<IDBDatabase> | undefined;

  const connect = (): Promise<IDBDatabase> => {
    const forget = () => {
      opened = undefined;
    };
    opened ??= open(place).then((database) => {
      // The browser closes the database when the operator clears the site's data.
      database.onclose = forget;
      return database;
    });
    opened.catch(forget);
    return opened;
  };
  const use = async <Value>(mode: IDBTransactionMode, work: (rows: IDBObjectStore) => IDBRequest<Value>) => {
    const transaction = (await connect()).transaction(place.table, mode);
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
    const request = work(transaction.objectStore(place.table));
    await done;
    return request.result;
  };

  return {
    get: (key) => use('readonly', (rows) => rows.get(key)),
    all: (range) => use('readonly', (rows) => rows.getAll(range)),
    put: async (row) => {
      await use('readwrite', (rows) => rows.put(row));
    },
    take: (key) =>
      use('readwrite', (rows) => {
        const found = rows.get(key);
        rows.delete(key);
        return found;
      }),
  };
};
