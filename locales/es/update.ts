/*
 * Supplies the Spanish messages and buttons for the update check, covering four outcomes: up to
 * date, available, ready to install and failed. Each outcome pairs a short headline with a longer
 * text under the same key plus .detail.
 */
import type { Translation } from "../catalogue.ts";
import type { update as english } from "../en/update.ts";

/**
 * The dotted keys have to stay flat: update.failed is itself a string, so it could not also be an
 * object holding detail. {version} means different things by entry: the version on offer in
 * update.available, but the installed one in update.upToDate.detail.
 */
export const update = {
  "update.upToDate": "Quavrelle está actualizado.",
  "update.available": "La versión {version} está disponible.",
  "update.ready": "La actualización está lista para instalarse.",
  "update.failed": "No se pudo comprobar si hay actualizaciones.",
  "update.failed.detail": "No se puede acceder a internet. Comprueba la conexión y vuelve a intentarlo.",
  "update.upToDate.detail": "Tienes instalada la versión {version}.",
  "update.available.detail": "¿Quieres descargarla ahora? Puedes seguir trabajando mientras tanto.",
  "update.ready.detail":
    "Quavrelle debe reiniciarse para terminar la instalación. También puedes instalarla la próxima vez que salgas.",
  "update.button.download": "Descargar",
  "update.button.restart": "Reiniciar ahora",
  "update.button.later": "Más tarde",
} satisfies Translation<typeof english>;
