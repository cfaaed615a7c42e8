/**
 * Lends a page of its own to what renders audio, and takes it away afterwards. A page keeps every audio context
 * that has loaded a worklet, with all that it has rendered: 100 MB for five minutes. Only its end frees them.
 */
export async function inRenderingFrame<Result>(
  render: (page: typeof globalThis) => Promise<Result>,
): Promise<Result> {
  const frame = document.createElement("iframe");
  frame.hidden = true;
  document.body.append(frame);
  try {
    return await render(frame.contentWindow as unknown as typeof globalThis);
  } finally {
    frame.remove();
  }
}
