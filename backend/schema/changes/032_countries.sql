-- Each restaurant knows its country: by its clock, else by its money and its tax, else by what was told when it was made. Madrid's clock
-- was also given to those whose device had none. Money and taxes stay as they are.
update public.locales l set version = version + 1, config_fiscal = config_fiscal || jsonb_build_object('pais', (
  select code from (values
    (1, 'ES', 'España', 'EUR', 'IVA', 'Madrid Ceuta'), (2, 'IC', 'España', 'EUR', 'IGIC', 'Canary'),
    (3, 'MX', 'México', 'MXN', 'IVA', 'Mexico_City Cancun Merida Monterrey Matamoros Chihuahua Ciudad_Juarez Ojinaga Mazatlan Bahia_Banderas Hermosillo Tijuana Ensenada Santa_Isabel'),
    (4, 'AR', 'Argentina', 'ARS', 'IVA', 'Buenos_Aires Cordoba Salta Tucuman Mendoza Jujuy Catamarca La_Rioja San_Juan San_Luis Rio_Gallegos Ushuaia'),
    (5, 'CO', 'Colombia', 'COP', 'IVA', 'Bogota'), (6, 'PE', 'Perú', 'PEN', 'IGV', 'Lima'),
    (7, 'CL', 'Chile', 'CLP', 'IVA', 'Santiago Punta_Arenas Coyhaique Easter'),
    (8, 'EC', 'Ecuador', 'USD', 'IVA', 'Guayaquil Galapagos'), (9, 'UY', 'Uruguay', 'UYU', 'IVA', 'Montevideo'),
    (10, 'PY', 'Paraguay', 'PYG', 'IVA', 'Asuncion'), (11, 'BO', 'Bolivia', 'BOB', 'IVA', 'La_Paz'),
    (12, 'VE', 'Venezuela', 'VES', 'IVA', 'Caracas'), (13, 'CR', 'Costa Rica', 'CRC', 'IVA', 'Costa_Rica'),
    (14, 'PA', 'Panamá', 'USD', 'ITBMS', 'Panama'), (15, 'DO', 'Rep. Dominicana', 'DOP', 'ITBIS', 'Santo_Domingo'),
    (16, 'GT', 'Guatemala', 'GTQ', 'IVA', 'Guatemala'), (17, 'HN', 'Honduras', 'HNL', 'ISV', 'Tegucigalpa'),
    (18, 'SV', 'El Salvador', 'USD', 'IVA', 'El_Salvador'), (19, 'NI', 'Nicaragua', 'NIO', 'IVA', 'Managua'),
    (20, 'BR', 'Brasil', 'BRL', 'ICMS', 'Sao_Paulo Bahia Fortaleza Recife Maceio Belem Santarem Araguaina Manaus Porto_Velho Boa_Vista Cuiaba Campo_Grande Rio_Branco Eirunepe Noronha'),
    (21, 'PT', 'Portugal', 'EUR', 'IVA', 'Lisbon Madeira Azores'), (22, 'FR', 'Francia', 'EUR', 'TVA', 'Paris'),
    (23, 'IT', 'Italia', 'EUR', 'IVA', 'Rome'), (24, 'DE', 'Alemania', 'EUR', 'MwSt', 'Berlin Busingen'),
    (25, 'GB', 'Reino Unido', 'GBP', 'VAT', 'London Belfast'),
    (26, 'US', 'Estados Unidos', 'USD', 'Tax', 'New_York Detroit Louisville Indianapolis Chicago Menominee Denver Boise Phoenix Los_Angeles Anchorage Juneau Honolulu'),
    (27, 'AD', 'Andorra', 'EUR', 'IGI', 'Andorra')
  ) countries (place, code, name, money, tax, zones),
  lateral (select money = coalesce(nullif(l.config_fiscal ->> 'moneda', ''), 'EUR') as has_money) fits
  order by regexp_replace(l.zona_horaria, '.*/', '') = any (string_to_array(zones, ' '))
      and (has_money or l.zona_horaria <> 'Europe/Madrid') desc,
    has_money desc, tax = coalesce(nullif(l.config_fiscal ->> 'impuesto_nombre', ''), 'IVA') desc,
    code is not distinct from l.geo_country_code desc, name in (coalesce(l.pais, ''), coalesce(l.datos_fiscales ->> 'pais', '')) desc,
    place
  limit 1));
