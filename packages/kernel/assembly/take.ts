/** Hz. Nothing can be told from a slower rate. */
export const LOWEST_RATE: f64 = 1000;

/** Samples that a whole pluck or drum hit may have: five seconds at the highest rates. */
export const TAKE_CAPACITY: i32 = 960000;

/** Whole plucks and drum hits are written here, each over the one before. */
export const take: usize = memory.data(960000 * 4, 16);
