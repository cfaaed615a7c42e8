import { useState } from "react";
import { SegmentedControl } from "../controls/index.ts";
import { applyTheme, readResolvedTheme } from "../styles/index.ts";
import { ControlSheet } from "./control-sheet.tsx";
import "./gallery.css";
import { IconSheet } from "./icon-sheet.tsx";

/** All controls and all icons, to look at and to try; a page for developers, not part of the program. */
export function Gallery({ page: firstPage }: { page: string }) {
  const [page, setPage] = useState(firstPage);
  const [theme, setTheme] = useState(readResolvedTheme);
  return (
    <main className="gallery">
      <nav>
        <h1>Gallery</h1>
        <SegmentedControl
          ariaLabel="Page"
          value={page}
          onChange={setPage}
          options={[
            { value: "controls", label: "Controls" },
            { value: "icons", label: "Icons" },
          ]}
        />
        <SegmentedControl
          ariaLabel="Theme"
          value={theme}
          onChange={(next) => {
            applyTheme(next);
            setTheme(next);
          }}
          options={[
            { value: "light", label: "Light" },
            { value: "dark", label: "Dark" },
          ]}
        />
      </nav>
      {page === "icons" ? <IconSheet /> : <ControlSheet />}
    </main>
  );
}
