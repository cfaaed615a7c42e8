/**
 * Takes a step whenever the window has nothing else to do, until one gives false: so a key waits for one of them at most.
 * Gives what ends it.
 */
export function whenIdle(step: () => boolean): () => void {
  let idle = 0;
  const goOn = () => {
    if (step()) idle = requestIdleCallback(goOn);
  };
  // A browser that has nothing to show for a while no longer tells of idle moments.
  const frame = requestAnimationFrame(() => {
    idle = requestIdleCallback(goOn);
  });
  return () => {
    cancelAnimationFrame(frame);
    cancelIdleCallback(idle);
  };
}
