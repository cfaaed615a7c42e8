/*
 * Starts the gallery as a page: the address may name theme and sheet, and the settings are awaited
 * before the first render.
 */
import "../styles/index.css";
import { createRoot } from "react-dom/client";
import { applyTheme, prepareUiSettings } from "../state/index.ts";
import { Gallery } from "./gallery.tsx";

const query = new URLSearchParams(location.search);
applyTheme(query.get("theme") === "dark" ? "dark" : "light");
await prepareUiSettings();
createRoot(document.getElementById("root")!).render(<Gallery page={query.get("page") ?? "controls"} />);
