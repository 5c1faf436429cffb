import { createContext } from 'react';

/** True in a part of the transcript that is so far from the view that the browser does not lay it out. */
export const OutOfViewContext = createContext(false);
