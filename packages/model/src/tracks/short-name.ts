/** What a track without a short name is called where there is little room. */
export const derivedShortName = (name: string): string => name.slice(0, 10);
