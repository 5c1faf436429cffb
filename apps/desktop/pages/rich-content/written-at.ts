import { createContext } from 'react';

/** When the text around a block was written, if anybody knows. The file that the block shows may be newer. */
export const WrittenAtContext = createContext<number | undefined>(undefined);
