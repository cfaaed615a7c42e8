import { useLayoutEffect, useRef, useState } from "react";
import type { Box } from "./neck/geometry.ts";

const NO_SIZE: Box = { width: 0, height: 0 };

/** The inner size of the element that gets the ref, in whole pixels; 0 before it is in the page. */
export function useSize<Element extends HTMLElement>() {
  const ref = useRef<Element>(null);
  const [size, setSize] = useState(NO_SIZE);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element;
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, size };
}
