/*
 * Contains the Brazilian Portuguese text for the update dialogs, from the check result through
 * download to restart.
 */
import type { Translation } from "../catalogue.ts";
import type { update as english } from "../en/update.ts";

/**
 * A status key holds the headline and the same key with .detail holds the body. This works because
 * the keys are flat strings; in a nested object update.failed could not be both a text and a
 * parent. {version} means the offered version in the available headline but the running one in the
 * up-to-date detail.
 */
export const update = {
  "update.upToDate": "O Quavrelle está atualizado.",
  "update.available": "A versão {version} está disponível.",
  "update.ready": "A atualização está pronta para ser instalada.",
  "update.failed": "Não foi possível verificar se há atualizações.",
  "update.failed.detail": "Não foi possível acessar a internet. Verifique a conexão e tente de novo.",
  "update.upToDate.detail": "Você está usando a versão {version}.",
  "update.available.detail": "Quer baixar agora? Você pode continuar trabalhando enquanto isso.",
  "update.ready.detail":
    "O Quavrelle precisa reiniciar para concluir a instalação. Você também pode instalá-la ao sair da próxima vez.",
  "update.button.download": "Baixar",
  "update.button.restart": "Reiniciar agora",
  "update.button.later": "Mais tarde",
} satisfies Translation<typeof english>;
