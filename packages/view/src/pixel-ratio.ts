/** Tells when the window's device pixel ratio changes, as it moves to another screen. Gives the way to stop. */
export function watchPixelRatio(onChange: () => void): () => void {
  let query: MediaQueryList;
  const watch = () => {
    query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    query.addEventListener("change", changed);
  };
  const changed = () => {
    query.removeEventListener("change", changed);
    watch();
    onChange();
  };
  watch();
  return () => query.removeEventListener("change", changed);
}
