import type { ReactNode } from "react";
import type { Region as RegionName } from "../../editing/index.ts";

/** A part of the window that F6 leads to. It has no box of its own. */
export const Region = ({ name, children }: { name: RegionName; children: ReactNode }) => (
  <div className="region" data-region={name}>
    {children}
  </div>
);
