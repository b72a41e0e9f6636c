// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/CommunityPosts.h"

// Holds the people and posts of a small invented community as fixed lists. Each list is built on
// the first call and then shared, so the references stay valid until the program ends and may be
// kept. Posts name their author by text alone, and each author here is also a resident, so a
// renamed resident has to be renamed in the posts too.
const QList<Resident>& residents()
{
    // The colours are hair, skin and eyes, then whether the hair is long, which is false if left
    // out. Residents who are offline are included so that both states can be shown.
    static const QList<Resident> all{
        {"Steve", true, {"#4a301b", "#c4916c", "#483a89"}},
        {"Alex", true, {"#c9702e", "#e8b796", "#3f7d4f", true}},
        {"Corentin", false, {"#20242c", "#a9744f", "#5a3a22"}},
        {"Maelle", true, {"#e2b55a", "#f0c8a8", "#2f6f9f", true}},
        {"Nour", true, {"#2a1c18", "#8a5a3c", "#3a2416", true}},
        {"Odile", false, {"#b9bcc4", "#ecc4a4", "#4d6b57", true}},
        {"Tobias", false, {"#7a4a24", "#f0caa6", "#2d5f3a"}},
    };
    return all;
}

// Posts carry no date, so their place in the list is the only sign of their age: a new post goes
// to the top.
const QList<CommunityPost>& communityPosts()
{
    // The French words come first, then the English ones. Both have the same type, so the compiler
    // does not notice a swap. The site derives the id of a post from its English title: changing
    // that title gives the post a new id, and two posts with the same one would collide. An empty
    // line in a body separates paragraphs.
    static const QList<CommunityPost> all{
        {"bulletin",
         "Odile",
         {"Marché samedi à 20 h, près du moulin",
          "Apportez ce que vous avez en trop : blé, verre, histoires.\n\nLes nouveaux habitants choisissent ce soir-là "
          "leur terrain au bord de la rivière. Demandez Odile ou Tobias."},
         {"Market on Saturday at 8 pm, by the mill",
          "Bring whatever you have too much of: wheat, glass, stories.\n\nNew residents choose their plot by the river "
          "that evening. Ask for Odile or Tobias."}},

        {"article",
         "Maelle",
         {"Le moulin tourne de nouveau", "Trois semaines, quarante piles de bois de chêne et un seul creeper : le "
                                         "vieux moulin a retrouvé ses ailes.\n\n"
                                         "Le pain est gratuit jusqu’à dimanche."},
         {"The mill turns again",
          "Three weeks, forty stacks of oak and only one creeper: the old mill has its sails back.\n\nBread is free "
          "until Sunday."},
         true},
        {"article",
         "Corentin",
         {"Une route jusqu’au port du nord",
          "On va maintenant du village au port sans se mouiller les pieds. Il manque encore des lanternes après le "
          "deuxième pont."},
         {"A road to the north harbour",
          "You can now walk from the village to the harbour with dry feet. Lanterns are still missing behind the "
          "second bridge."}},
        {"article",
         "Nour",
         {"Qui a allumé le phare ?",
          "Personne ne vit sur l’île, et pourtant le phare brille depuis mardi. Nous partons voir jeudi. Il reste deux "
          "places dans le bateau."},
         {"Who lit the lighthouse?", "Nobody lives on the island, and yet the lighthouse has been burning since "
                                     "Tuesday. We sail over on Thursday. "
                                     "There are two seats left in the boat."}},

        {"notice",
         "Alex",
         {"Cherche du cuivre", "Pour le toit de la bibliothèque. J’échange une pile contre deux livres enchantés."},
         {"Looking for copper", "For the roof of the library. I trade a stack for two enchanted books."}},
        {"notice",
         "Tobias",
         {"Chat gris trouvé", "Il dort sur mon four depuis hier et répond au nom de Caillou. À qui est-il ?"},
         {"Found: a grey cat", "He has slept on my furnace since yesterday and listens to Pebble. Whose is he?"}},
        {"notice",
         "Steve",
         {"Première nuit", "Merci pour le lit et la soupe. Je cherche des voisins qui creusent aussi droit que moi."},
         {"First night",
          "Thank you for the bed and the soup. I am looking for neighbours who dig as straight as I do."}},
    };
    return all;
}
