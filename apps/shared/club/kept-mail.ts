/** Where the mails are when the service has no mail server: nobody waits for one that does not come. */
export const keptMail =
  'Este servicio todavía no envía correos: el mensaje se ha quedado en su servidor. Pídeselo a quien lo administra, está en la carpeta «mail» de los datos.'
